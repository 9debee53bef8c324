import { Button, JA_VIEWER, pageTag, Select, TextField } from '../../../ui/index.ts';
import type { MemoDraft } from './memo.ts';
import { type OpenedViewer, saveMemo } from './opened-viewer.ts';

const numbersTo = (last: number) => [
  { value: '', label: '--' },
  ...Array.from({ length: last }, (_, index) => {
    const value = String(index + 1).padStart(2, '0');
    return { value, label: value };
  }),
];
const MONTHS = numbersTo(12);
const DAYS = numbersTo(31);

/** Elsewhere the day may come first, so numbers alone would be mixed up. */
function namedMonths() {
  // Persian has months of its own, which begin on other days.
  const names = new Intl.DateTimeFormat(pageTag(), { month: 'long', calendar: 'gregory' });
  return MONTHS.map(({ value, label }, month) => ({
    value,
    label: value ? names.format(new Date(2000, month - 1)) : label,
    isName: true,
  }));
}

function isDayFirst(): boolean {
  const parts = new Intl.DateTimeFormat(pageTag(), {
    month: 'long',
    day: 'numeric',
    calendar: 'gregory',
  }).formatToParts();
  return parts.find(({ type }) => type !== 'literal')?.type === 'day';
}

/** What the streamer wants to remember of somebody. */
export function MemoForm({ viewer }: { viewer: OpenedViewer }) {
  const { value: memo } = viewer.memo;
  if (!memo) return null;
  const set = (name: keyof MemoDraft) => (text: string) => {
    if (viewer.memo.value) viewer.memo.value = { ...viewer.memo.value, [name]: text };
  };
  const months = JA_VIEWER() ? MONTHS : namedMonths();
  const month = <Select key="month" bare label="誕生月" value={memo.month} options={months} onChange={set('month')} />;
  const day = <Select key="day" bare label="誕生日" value={memo.day} options={DAYS} onChange={set('day')} />;
  return (
    <section class="vw-memo">
      <h3 class="vw-title">メモ</h3>
      <div class="vw-memo-line">
        <TextField
          label="呼び名"
          value={memo.callName}
          maxLength={40}
          placeholder="例：たろちゃん"
          onChange={set('callName')}
        />
        <fieldset class="vw-birthday">
          <legend class="field-label">誕生日</legend>
          {JA_VIEWER() || !isDayFirst() ? [month, JA_VIEWER() && '/', day] : [day, month]}
        </fieldset>
      </div>
      <TextField
        label="タグ（「、」で区切る・8つまで）"
        value={memo.tags}
        maxLength={180}
        placeholder="例：常連、推し"
        onChange={set('tags')}
      />
      <TextField
        multiline
        label="メモ"
        value={memo.memo}
        maxLength={300}
        placeholder="話したこと・好きな物など"
        onChange={set('memo')}
      />
      <footer>
        <Button kind="main" onPress={() => saveMemo(viewer)}>
          メモを保存
        </Button>
        <small>ライブモニターで名前を押したときにも出ます</small>
      </footer>
    </section>
  );
}
