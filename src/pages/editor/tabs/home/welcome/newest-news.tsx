import { Badge, Button, Icon, shortDate } from '../../../ui/index.ts';
import type { NewsItem } from '../news/news-list.ts';

interface NewestNewsProps {
  items: readonly NewsItem[];
  /** Opens the list of all news. */
  onOpen(): unknown;
}

export function NewestNews({ items, onOpen }: NewestNewsProps) {
  return (
    <section class="welcome-part">
      <header class="welcome-head">
        <h2>新着のお知らせ</h2>
        <Button kind="quiet" onPress={onOpen}>
          すべて見る
          <Icon name="next" />
        </Button>
      </header>
      {items.map(({ date, title, ver }, place) => (
        <button key={`${date} ${title}`} type="button" class="news-line" onClick={onOpen}>
          <NewsDate day={date} />
          <span class="news-line-title">
            {place === 0 && <Badge>NEW</Badge>}
            <span>{title}</span>
          </span>
          {ver && <span>{`v${ver}`}</span>}
          <Icon name="next" />
        </button>
      ))}
    </section>
  );
}

function NewsDate({ day }: { day: string }) {
  const [year, month, date, ...more] = day.split('-');
  if (!date || more.length > 0) return <span class="news-date">{day}</span>;
  return (
    <span class="news-date" data-no-i18n>
      {shortDate(Number(month), Number(date))}
      <small>{year}</small>
    </span>
  );
}
