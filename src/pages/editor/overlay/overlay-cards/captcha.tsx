import { ovById } from '../../../../rules/overlay/catalogue/shelves.ts';
import { setTopTab } from '../../frame/tabs.ts';
import { Button } from '../../ui/index.ts';
import { overlayCard, settingOf } from './card/card.ts';
import { openOverlay } from './find/filters.ts';
import { ovAvail } from './offered/index.ts';

/** Captchas for whoever poses one: a rule or an effect. What they ask is set on their cards. */

export type CaptchaCard = 'captcha-icon' | 'captcha';

const NOTES: Readonly<Record<CaptchaCard, string>> = {
  'captcha-icon': '投げた人のアイコンで問題を出す',
  captcha: '認証の問題を出す',
};

/** Those that the account has. */
export function captchaOffers(): { card: CaptchaCard; name: string; note: string }[] {
  const cards = Object.keys(NOTES) as CaptchaCard[];
  return cards.filter(ovAvail).map((card) => ({ card, name: captchaName(card), note: NOTES[card] }));
}

const captchaCard = (card: unknown): CaptchaCard => (card === 'captcha-icon' ? card : 'captcha');
export const captchaName = (card: unknown): string => ovById(captchaCard(card))?.name ?? '';

interface CaptchaSettingsProps {
  card: unknown;
  /** The window around it closes, unless the streamer stays. */
  leave(): Promise<boolean>;
}

export function CaptchaSettings({ card, leave }: CaptchaSettingsProps) {
  const id = captchaCard(card);
  const openCaptchaCard = async () => {
    if (!(await leave())) return;
    setTopTab('overlay');
    openOverlay(id);
  };
  return (
    <>
      <span class="field-note">{captchaInfoText(id)}</span>
      <Button dense onPress={openCaptchaCard}>
        設定を開く
      </Button>
    </>
  );
}

/** With its numbers, once the card has been read. */
function captchaInfoText(id: CaptchaCard): string {
  const card = overlayCard(id);
  const [count, sec] = card?.isRead.value ? ['count', 'sec'].map((key) => settingOf(card, key)) : [];
  return count && sec ? `カードの設定で出ます（${count}問・${sec}秒）` : 'カードの設定で出ます';
}
