import type { Platform } from '../../../../rules/platforms.ts';

interface SiteField {
  label: string;
  prefix?: string;
  placeholder: string;
  hint: string;
  /** Shows where the name stands on the site. */
  picture: string;
}

const ADDRESS_WILL_DO = 'チャンネルのURLを貼っても大丈夫です。';

/** How a streamer is asked for the channel. */
export const FLOW_SVCS: Readonly<Record<Platform, SiteField>> = {
  tiktok: {
    label: 'TikTok ID',
    prefix: '@',
    placeholder: 'your_tiktok_id',
    hint: '@のうしろだけ入れます（@は自動で付きます）。',
    picture: '/guide/id-tiktok.svg',
  },
  youtube: {
    label: 'YouTube チャンネル',
    placeholder: '@なまえ または チャンネルのURL',
    hint: '「@なまえ」かチャンネルページのURLを入れます（配信ページのURL〔watch?v=…〕は使えません）。',
    picture: '/guide/id-youtube.svg',
  },
  kick: {
    label: 'Kick チャンネル名',
    placeholder: 'kick.com/ のうしろの名前',
    hint: ADDRESS_WILL_DO,
    picture: '/guide/id-kick.svg',
  },
  twitch: {
    label: 'Twitch チャンネル名',
    placeholder: 'twitch.tv/ のうしろの名前',
    hint: ADDRESS_WILL_DO,
    picture: '/guide/id-twitch.svg',
  },
};
