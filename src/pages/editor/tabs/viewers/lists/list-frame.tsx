import type { ComponentChildren } from 'preact';
import type { ViewerMore } from '../../../../../rules/editor/viewer-records.ts';
import { Button, Failed, pageText, Reading } from '../../../ui/index.ts';
import { isNarrow } from '../narrow.ts';
import { Stat } from '../parts.tsx';
import { saveCsv } from './csv.ts';
import { more } from './period.ts';
import { NOTES, type Total } from './totals.ts';

interface ListFrameProps {
  list: keyof typeof NOTES;
  totals(data: ViewerMore): Total[];
  /** What the list is arranged with. */
  tools: ComponentChildren;
  /** In the file's name. */
  csvName: string;
  csv(data: ViewerMore): string;
  children(data: ViewerMore): ComponentChildren;
}

const NOTHING: ViewerMore = { streams: [], gifts: [], battles: [], today: '' };

/**
 * One of the three lists with its totals. While the next period is read, the former one stays; when that fails, nothing
 * stands there that could be taken for the period above.
 */
export function ListFrame({ list, totals, tools, csvName, csv, children }: ListFrameProps) {
  const data = more.shown.value;
  return (
    <>
      <dl class="vw-stats">
        {totals(data ?? NOTHING).map((total) => (
          <Stat key={total.label} {...total} value={data ? total.value : null} />
        ))}
      </dl>
      <div class="vw-tools">
        {tools}
        {!(isNarrow.value && list === 'streams') && (
          <Button
            icon="download"
            disabled={!more.isCurrent.value}
            onPress={() => data && saveCsv(pageText(`視聴者-${csvName}-${data.today}.csv`), csv(data))}
          >
            CSV で保存
          </Button>
        )}
      </div>
      {data ? (
        children(data)
      ) : more.failure.value ? (
        <Failed text={more.failure.value} onRetry={more.read} />
      ) : (
        <Reading />
      )}
      <ul class="vw-notes">
        {NOTES[list].map((note) => (
          <li key={note}>{note}</li>
        ))}
      </ul>
    </>
  );
}
