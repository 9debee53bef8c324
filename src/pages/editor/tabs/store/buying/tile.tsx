import type { GoneWork, StoreWork } from '../../../../../rules/editor/store-records.ts';
import { withCommas } from '../../../../../rules/text.ts';
import { Badge, Button } from '../../../ui/index.ts';
import { Description } from '../description.tsx';
import { By, PlainBy, SiteLogos, WorkPicture } from '../parts.tsx';
import { showView } from '../place.ts';
import { mine } from '../store-list.ts';
import { dayText, priceText, tileButton } from '../works.ts';
import { acquire, busyWorks, putOnStream, setMonthly } from './getting.ts';

interface TileProps {
  work: StoreWork;
  at: 'list' | 'owned';
  isMostUsed: boolean;
}

/** A work, and what can be done with it. */
export function Tile({ work, at, isMostUsed }: TileProps) {
  const { title, description, uses, price, plan, sub, owned } = work;
  const badge = work.isNew ? '新着' : isMostUsed && '人気';
  return (
    <article class="store-tile">
      <WorkPicture {...work} />
      {badge && <Badge>{badge}</Badge>}
      <h3 data-no-i18n>{title}</h3>
      <By {...work} />
      <p class="store-line">
        <SiteLogos sites={work.platforms} />
        <strong>{priceText(work)}</strong>
        {price > 0 && <small>{plan === 'month' ? '月額' : '買い切り'}</small>}
      </p>
      {description && <Description text={description} />}
      {uses > 0 && <p>{`${withCommas(uses)}人が使用中`}</p>}
      <div class="store-buttons">
        <WorkButton work={work} at={at} />
        {at === 'owned' && owned && sub && !sub.paused && <Monthly id={work.id} cancelAt={sub.cancelAt} />}
      </div>
    </article>
  );
}

function WorkButton({ work, at }: Pick<TileProps, 'work' | 'at'>) {
  const { id } = work;
  const { does, label } = tileButton(work, { at, me: mine.value?.me, isBusy: busyWorks.value.has(id) });
  const press = {
    use: () => putOnStream(id, at),
    get: () => acquire(id),
    showOwned: () => showView('owned'),
    wait: () => {},
  }[does];
  return (
    <Button kind={does === 'showOwned' ? 'quiet' : 'normal'} disabled={does === 'wait'} presses="one" onPress={press}>
      {label}
    </Button>
  );
}

function Monthly({ id, cancelAt }: { id: number; cancelAt: number }) {
  if (busyWorks.value.has(id)) {
    return (
      <Button kind="quiet" disabled onPress={() => {}}>
        …
      </Button>
    );
  }
  if (!cancelAt) {
    return (
      <Button kind="quiet" onPress={() => void setMonthly(id, false)}>
        月額をやめる
      </Button>
    );
  }
  return (
    <>
      <small>{`${dayText(cancelAt)}まで使えます`}</small>
      <Button kind="quiet" onPress={() => void setMonthly(id, true)}>
        やめるのを取り消す
      </Button>
    </>
  );
}

/** The store has stopped it: nobody can use it any more. */
export function GoneTile({ work }: { work: GoneWork }) {
  return (
    <article class="store-tile">
      <WorkPicture {...work} />
      <h3 data-no-i18n>{work.title}</h3>
      <PlainBy by={work.by} />
      <p>Plumivo が提供を止めました</p>
      {work.refunded && <p>返金しました</p>}
    </article>
  );
}
