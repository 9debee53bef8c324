import { Button, Icon, TextField } from '../ui/index.ts';
import { Box } from './box.tsx';
import { closeSites, type ExtraSite, openSetups, sitesDraft, toggleSetup, type } from './drafts.ts';
import { channelOf, profile } from './profile.ts';
import { saveSites } from './save.ts';
import { offeredSites, SITES } from './sites.ts';
import { YoutubeFields } from './youtube-fields.tsx';

/** The streamer's names on the sites where lives run. */
export function SitesBox() {
  const stored = profile.value.value;
  return (
    <Box
      name="sites"
      title="配信サイト"
      guide="platforms"
      values={offeredSites.map((site) => {
        const channel = channelOf(site);
        return [SITES[site].name, site === 'tiktok' && channel ? `@${channel}` : channel] as const;
      })}
      onSave={saveSites}
      onCancel={closeSites}
      fields={
        <>
          <TextField
            startsFocused
            label="TikTok"
            prefix="@"
            placeholder="your_tiktok_id"
            value={sitesDraft.value.tiktok ?? stored?.tiktokId ?? ''}
            onChange={(tiktok) => type({ tiktok })}
            onCommit={saveSites}
          />
          {offeredSites.map((site) => site !== 'tiktok' && <Setup key={site} site={site} />)}
        </>
      }
    />
  );
}

/** A part that opens when it is wanted. */
function Setup({ site }: { site: ExtraSite }) {
  const { name } = SITES[site];
  const isOpen = openSetups.value.includes(site);
  const Fields = FIELDS[site];
  return (
    <div class="account-setup">
      <Button onPress={() => toggleSetup(site)}>{isOpen ? `${name} を閉じる` : `${name} を追加`}</Button>
      {isOpen && (
        <>
          <Fields />
          <Missing {...MISSING[site]} />
        </>
      )}
    </div>
  );
}

const FIELDS = { youtube: YoutubeFields, kick: KickFields, twitch: TwitchFields };

function KickFields() {
  const { kickChannel, kickReady } = profile.value.value ?? {};
  return (
    <>
      <TextField
        startsFocused
        label="Kick のチャンネル名"
        placeholder="なまえ、または https://kick.com/なまえ"
        value={sitesDraft.value.kick ?? kickChannel ?? ''}
        onChange={(kick) => type({ kick })}
        onCommit={saveSites}
      />
      {kickChannel && (
        <p class={`account-ready ${kickReady ? 'account-good' : 'account-bad'}`}>
          {kickReady ? (
            <strong>接続の準備ができています。</strong>
          ) : (
            <>
              <strong>まだチャンネルを見つけられていません。</strong>
              <span>名前を確かめて、もう一度保存してください。</span>
            </>
          )}
        </p>
      )}
    </>
  );
}

function TwitchFields() {
  return (
    <TextField
      startsFocused
      label="Twitch のチャンネル名"
      placeholder="なまえ、または https://www.twitch.tv/なまえ"
      value={sitesDraft.value.twitch ?? profile.value.value?.twitchChannel ?? ''}
      onChange={(twitch) => type({ twitch })}
      onCommit={saveSites}
    />
  );
}

interface MissingProps {
  title: string;
  /** What doesn't work there, and why. */
  points: readonly (readonly [what: string, why: string])[];
  /** A sentence on what works there. */
  rest: string;
}

const MISSING: Record<ExtraSite, MissingProps> = {
  youtube: {
    title: 'YouTube では動かないもの',
    points: [
      ['フォロー（チャンネル登録）での発動', 'YouTubeが人数を細かく出さないため'],
      ['「〇〇さんがいいねしました」', '誰が押したかはYouTubeが出していません'],
      ['いいねランキング', '同じ理由で、YouTube のいいねは入りません'],
    ],
    rest: 'いいねの数での発動は使えます。1人あたりの数では、YouTube の視聴者全員を1人として数えます。ギフト・Super Chat・コメントでの発動も使えます。',
  },
  kick: {
    title: 'Kick では動かないもの',
    points: [['いいねでの発動', 'Kick に「いいね」がありません']],
    rest: '（ギフト・コメント・フォローでの発動は使えます）',
  },
  twitch: {
    title: 'Twitch では動かないもの',
    points: [
      ['いいねでの発動', 'Twitch に「いいね」がありません'],
      ['フォローでの発動', 'フォローは受け取れません'],
      ['チャンネルポイント', '受け取れません'],
    ],
    rest: 'ビッツ・サブスク・サブスクギフト・コメントでの発動は使えます。1ビッツを1コインとして数えます。',
  },
};

function Missing({ title, points, rest }: MissingProps) {
  return (
    <div class="account-missing">
      <h4>
        <Icon name="info" />
        {title}
      </h4>
      <ul>
        {points.map(([what, why]) => (
          <li key={what}>
            <strong>{what}</strong>
            <span>{why}</span>
          </li>
        ))}
      </ul>
      <p>{rest}</p>
    </div>
  );
}
