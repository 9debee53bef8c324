import { PLATFORM_LABEL, PLATFORMS, type Platform } from '../../../../rules/platforms.ts';
import { SITES } from '../../account/index.ts';
import type { SignInReason } from '../../frame/place.ts';
import type { IconName } from '../../ui/index.ts';

interface Words {
  title: string;
  text: string;
  button: string;
  icon: IconName;
  /** Of a platform's mark. */
  color?: string;
}

const REASONS: Readonly<Record<Exclude<SignInReason, Platform>, Words>> = {
  store: {
    title: 'ログインして手に入れる',
    text: 'ストアの作品を手に入れる・出すにはログインが必要です。',
    button: 'Googleでログインする',
    icon: 'bag',
  },
  vote: {
    title: 'ログインして投票する',
    text: 'リクエスト投票はログインした会員の1人1票です。',
    button: 'Googleでログインして投票する',
    icon: 'vote',
  },
  login: {
    title: 'ログインする',
    text: 'お好きな方法でログインしてください。',
    button: 'Googleでログイン',
    icon: 'user',
  },
  tts: {
    title: 'ログインして読み上げを使う',
    text: 'コメントを読み上げるにはログインが必要です。',
    button: 'Googleでログインして使う',
    icon: 'speaker',
  },
  app: {
    title: 'ログインしてアプリとつなぐ',
    text: 'アプリとつなぐにはログインが必要です。',
    button: 'Googleでログインしてつなぐ',
    icon: 'play',
  },
  effects: {
    title: 'ログインして演出を作る',
    text: '演出を作るにはログインが必要です。',
    button: 'Googleでログインして作る',
    icon: 'sparkles',
  },
  live: {
    title: 'ログインしてライブモニターを使う',
    text: 'ライブモニターを使うにはログインが必要です。',
    button: 'Googleでログインして使う',
    icon: 'target',
  },
  cam: {
    title: 'ログインしてスマホで配信する',
    text: 'スマホ配信を使うにはログインが必要です。',
    button: 'Googleでログインして使う',
    icon: 'phone',
  },
};

const isPlatform = (reason: SignInReason): reason is Platform => PLATFORMS.some((site) => site === reason);

/** The site's own pages may give another reason, or none. */
export function wordsFor(reason: SignInReason): Words {
  if (!isPlatform(reason)) return REASONS[reason] ?? REASONS.app;
  return {
    title: `ログインして ${PLATFORM_LABEL(reason)} につなぐ`,
    text: '配信とつなぐにはログインが必要です。',
    button: 'Googleでログインしてつなぐ',
    icon: reason,
    color: SITES[reason].colour,
  };
}
