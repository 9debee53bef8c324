import { useEffect } from 'preact/hooks';
import { Select, TextField } from '../ui/index.ts';
import { sitesDraft, type } from './drafts.ts';
import { youtubeSettings } from './profile.ts';
import { saveSites } from './save.ts';

/** The channel, and the way in which its chat is read. */
export function YoutubeFields() {
  useEffect(() => {
    if (!youtubeSettings.value.peek()) void youtubeSettings.read();
  }, []);
  const stored = youtubeSettings.value.value;
  const typed = sitesDraft.value;
  const { readers = [], intervals = {} } = stored ?? {};
  const reader = typed.reader || stored?.reader || readers[0]?.id || '';
  const needsKey = readers.find(({ id }) => id === reader)?.needsApiKey;
  return (
    <>
      <TextField
        startsFocused
        label="YouTube のチャンネル（@なまえ ／ チャンネルのURL ／ チャンネルID）"
        placeholder="@なまえ ／ youtube.com/@なまえ ／ UC…"
        value={typed.youtube ?? stored?.channelId ?? ''}
        onChange={(youtube) => type({ youtube })}
        onCommit={saveSites}
      />
      {readers.length > 0 && (
        <>
          <Select
            label="読み方"
            value={reader}
            options={readers.map(({ id, label }) => ({ value: id, label }))}
            onChange={(id) => type({ reader: id })}
          />
          <p class="account-note">
            {needsKey
              ? 'この読み方には Google の APIキーが必要です。1日に配信できる時間に上限があります。'
              : 'Googleの鍵は要りません。配信時間の上限もありません。'}
          </p>
        </>
      )}
      {needsKey && (
        <>
          <TextField
            label="YouTube APIキー"
            secret
            placeholder="登録済みなら空のままでOK"
            value={typed.youtubeKey ?? ''}
            onChange={(youtubeKey) => type({ youtubeKey })}
            onCommit={saveSites}
          />
          <p class="account-note">{stored?.hasKey ? '登録済みです（変えるときだけ入力）' : 'まだ登録されていません'}</p>
          <Select
            label="読みに行く間隔"
            value={typed.pollInterval || stored?.pollInterval || 'fast'}
            options={Object.entries(intervals).map(([value, { label, hoursPerDay }]) => ({
              value,
              label: `${label}（1日およそ${hoursPerDay}時間ぶん）`,
            }))}
            onChange={(pollInterval) => type({ pollInterval })}
          />
        </>
      )}
    </>
  );
}
