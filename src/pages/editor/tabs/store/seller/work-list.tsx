import { useRef } from 'preact/hooks';
import type { SellerWork, WorkStatus } from '../../../../../rules/editor/store-records.ts';
import { siteAddress } from '../../../devices/pc-games/index.ts';
import { Button, Picture } from '../../../ui/index.ts';
import { priceText } from '../works.ts';
import { beginFix, isUploading } from './form.ts';
import { actionsFor, countsText, isBeingFixed, rowsOf, type WorkAction } from './own-works.ts';
import { PriceField, priceIn } from './price-field.tsx';
import { busyOwnWorks, changePrice, pricedWork, sellAgain, stopSelling, withdraw } from './work-actions.ts';

const LOOKS: Readonly<Record<WorkStatus, 'neutral' | 'good' | 'bad'>> = {
  uploading: 'neutral',
  ng: 'bad',
  waiting: 'neutral',
  ok: 'good',
  back: 'bad',
  off: 'neutral',
  stopped: 'bad',
};

const ACTIONS: Readonly<Record<WorkAction, { label: string; isFix?: true; press(work: SellerWork): unknown }>> = {
  price: {
    label: '値段を変える',
    press({ id }) {
      pricedWork.value = id;
    },
  },
  off: { label: '止める', press: stopSelling },
  on: { label: 'また出す', press: sellAgain },
  remove: { label: '取り下げる', press: withdraw },
  replaces: { label: '直す', isFix: true, press: (work) => beginFix(work, 'replaces') },
  redo: { label: '直して出し直す', isFix: true, press: (work) => beginFix(work, 'redo') },
};
const FIRST: readonly WorkAction[] = ['redo', 'on'];

/** The works that the streamer has handed in, and how far each is. */
export function WorkList({ works }: { works: readonly SellerWork[] }) {
  if (works.length === 0) {
    return (
      <p class="store-card">
        まだありません。アップロードすると、ここに「検査中 → 審査待ち → 公開」と進み具合が出ます。
      </p>
    );
  }
  return rowsOf(works).map((row) => {
    const { work, fixes } = row;
    const counts = countsText(work);
    return (
      <article key={work.id} class="store-card store-own">
        <span class="store-thumb">
          <Picture address={work.thumb && siteAddress(work.thumb)} />
        </span>
        <h3 data-no-i18n>{work.title}</h3>
        <p class="store-line">
          {priceText(work)}
          <StatusBadge work={work} />
        </p>
        {counts && <small>{counts}</small>}
        <Notes work={work} />
        {pricedWork.value === work.id ? (
          <PriceEditor work={work} />
        ) : (
          <WorkButtons work={work} hasFix={isBeingFixed(row)} />
        )}
        {fixes.map((fix) => (
          <div key={fix.id} class="store-fix">
            <p class="store-line">
              直した版：
              <StatusBadge work={fix} />
            </p>
            <Notes work={fix} />
            {pricedWork.value === fix.id ? <PriceEditor work={fix} /> : <WorkButtons work={fix} hasFix />}
          </div>
        ))}
      </article>
    );
  });
}

function StatusBadge({ work: { status, statusLabel } }: { work: SellerWork }) {
  return <span class={`badge store-${LOOKS[status] ?? 'neutral'}`}>{statusLabel}</span>;
}

/** What the check has found, and what the review says. */
function Notes({ work: { ng = [], reviewNote } }: { work: SellerWork }) {
  return [...ng, reviewNote].map((note) => note && <p key={note}>{note}</p>);
}

function WorkButtons({ work, hasFix }: { work: SellerWork; hasFix: boolean }) {
  return (
    <div class="store-buttons">
      {actionsFor(work, hasFix).map((action) => {
        const { label, isFix, press } = ACTIONS[action];
        return (
          <Button
            key={action}
            dense
            kind={FIRST.includes(action) ? 'normal' : 'quiet'}
            // What is being uploaded stands in the same form.
            disabled={busyOwnWorks.value.has(work.id) || (isFix === true && isUploading.value)}
            onPress={() => press(work)}
          >
            {label}
          </Button>
        );
      })}
    </div>
  );
}

function PriceEditor({ work }: { work: SellerWork }) {
  const field = useRef<HTMLInputElement>(null);
  const isBusy = busyOwnWorks.value.has(work.id);
  const save = () => {
    const price = priceIn(field);
    return price === null ? undefined : changePrice(work, price);
  };
  return (
    <div class="store-buttons">
      <PriceField field={field} startsWith={work.price} isMonthly={work.plan === 'month'} />
      <Button dense disabled={isBusy} onPress={save}>
        変える
      </Button>
      <Button
        dense
        kind="quiet"
        disabled={isBusy}
        onPress={() => {
          pricedWork.value = null;
        }}
      >
        やめる
      </Button>
    </div>
  );
}
