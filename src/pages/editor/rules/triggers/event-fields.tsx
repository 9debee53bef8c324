import { boot } from '../../boot.ts';
import { GuideLink } from '../../frame/guide-link.tsx';
import { numberSigns, Select, TextField } from '../../ui/index.ts';
import type { TriggerFormProps } from './trigger-draft.ts';

export function SubscribeFields({ draft: { subMode, subCount }, onChange }: TriggerFormProps) {
  return (
    <>
      <Select
        label="数え方"
        value={subMode}
        options={[
          { value: 'each', label: 'サブスク1個ごと' },
          { value: 'total', label: '配信の累計で◯個ごと' },
        ]}
        onChange={(mode) => onChange({ subMode: mode })}
      />
      {subMode === 'total' && (
        <TextField
          label="個数"
          tidy={numberSigns}
          value={subCount}
          onChange={(count) => onChange({ subCount: count })}
        />
      )}
      <ul class="field-note">
        <li>「サブスク1個ごと」＝誰かがサブスクに入るたびに発動します。5個まとめて贈られたら5回動きます。</li>
        <li>「配信の累計で◯個ごと」＝10個ごとにお祝い、のような使い方ができます。</li>
        <li>★コインとは別に数えます（ランキングや瓶のコインには混ざりません）。</li>
        <li>
          ★どの配信サイトでも同じ設定で動きます（サイトごとに作り直す必要はありません）。呼び名がサイトごとに違うだけで、中身は同じものです。
        </li>
        {boot.STUDIO_ALT_PLATFORM && (
          <li>YouTube では「メンバーシップ」と呼ばれます（チャンネル登録ではありません）。</li>
        )}
      </ul>
    </>
  );
}

export function LikeFields({ draft: { likeMode, likeCount }, onChange }: TriggerFormProps) {
  return (
    <>
      <div class="trigger-guided">
        <Select
          label="集計モード"
          value={likeMode}
          options={[
            { value: 'per_user', label: '1人が何いいね' },
            { value: 'total', label: '配信累計いいね' },
          ]}
          onChange={(mode) => onChange({ likeMode: mode })}
        />
        <GuideLink page="platforms" label="配信サイトごとの違い（使い方ガイドを開きます）" />
      </div>
      <TextField
        label="いいね数"
        tidy={numberSigns}
        value={likeCount}
        onChange={(count) => onChange({ likeCount: count })}
      />
      <p class="field-note">
        累積で判定します（例：200なら200いいねごとに発動）。「1人が何いいね」は視聴者ごと、「配信累計いいね」は配信全体の合計で数えます。大きい値でも到達すれば発動します。
      </p>
      {boot.STUDIO_ALT_PLATFORM && (
        <p class="field-note">
          YouTube は誰がいいねしたか分からないため、YouTube のいいねは、まとめて「YouTube
          の視聴者」1人分として数えます。
        </p>
      )}
    </>
  );
}

export function FollowFields({ draft: { followCount, followRepeat }, onChange }: TriggerFormProps) {
  return (
    <>
      <TextField
        label="何フォローで発動"
        tidy={numberSigns}
        value={followCount}
        onChange={(count) => onChange({ followCount: count })}
      />
      <Select
        label="同じ人のフォローし直し"
        value={followRepeat}
        options={[
          { value: 'stream', label: '1回の配信で1人1回だけ' },
          { value: 'every', label: '毎回発動する' },
          { value: 'forever', label: 'ずっと1人1回だけ' },
        ]}
        onChange={(repeat) => onChange({ followRepeat: repeat })}
      />
      <p class="field-note">
        「1回の配信で1人1回だけ」なら、フォローを外して付け直しても同じ配信の間はもう発動しません（新しい配信が始まるとリセット）。「ずっと」は次の配信以降も発動しません。「何フォローで発動」は、毎回以外では初めてフォローした人の数で数えます。
      </p>
    </>
  );
}

export function ChatFields({ draft: { chatMode, keyword }, onChange }: TriggerFormProps) {
  return (
    <>
      <Select
        label="モード"
        value={chatMode}
        options={[
          { value: 'all', label: 'すべてのコメント' },
          { value: 'keyword', label: 'キーワードを含む' },
        ]}
        onChange={(mode) => onChange({ chatMode: mode })}
      />
      {chatMode === 'keyword' && (
        <TextField
          label="キーワード"
          placeholder="例: こんにちは"
          value={keyword}
          onChange={(text) => onChange({ keyword: text })}
        />
      )}
    </>
  );
}
