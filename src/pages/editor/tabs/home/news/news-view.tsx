import { signal } from '@preact/signals';
import { isKeyOf } from '../../../../../rules/values.ts';
import { Badge, Button, Chip, Empty, languages } from '../../../ui/index.ts';
import { news } from './news.ts';
import { newsAgo, newsDateLabel } from './news-dates.ts';
import { newsByDay } from './news-list.ts';

const NEWS_LABEL = { new: '新機能', imp: '改善', fix: '修正', info: 'お知らせ' } as const;
const NEWS_KINDS = Object.entries({ '': 'すべて', ...NEWS_LABEL });
const NEWS_FIRST = 12;

const filter = signal('');
const isWhole = signal(false);

export function NewsView() {
  const rows = news.value.filter(({ kind }) => !filter.value || kind === filter.value);
  const shown = isWhole.value ? rows : rows.slice(0, NEWS_FIRST);
  const hidden = rows.length - shown.length;
  const { page } = languages();
  return (
    <>
      <div class="news-kinds">
        {NEWS_KINDS.map(([kind, label]) => (
          <Chip
            key={kind}
            chosen={kind === filter.value}
            onPress={() => {
              filter.value = kind;
              isWhole.value = false;
            }}
          >
            {label}
          </Chip>
        ))}
      </div>
      {rows.length === 0 && <Empty icon="news" text="この種別の更新情報はまだありません。" />}
      {newsByDay(shown).map(({ date, items }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a day may come twice.
        <section key={place} class="news-day">
          <h2>
            <span data-no-i18n>{newsDateLabel(date, page)}</span>
            <span class="news-ago">{newsAgo(date, new Date())}</span>
          </h2>
          {items.map(({ kind, ver, title, body }) => (
            <article key={title} class={`news-item ${kind === 'new' ? 'news-item-new' : ''}`}>
              <Badge>{isKeyOf(NEWS_LABEL, kind) ? NEWS_LABEL[kind] : NEWS_LABEL.info}</Badge>
              {ver && <span class="news-version">{`v${ver}`}</span>}
              <h3>{title}</h3>
              {body && <p>{body}</p>}
            </article>
          ))}
        </section>
      ))}
      {hidden > 0 && (
        <Button
          onPress={() => {
            isWhole.value = true;
          }}
        >
          {`過去の更新情報を表示する（あと${hidden}件）`}
        </Button>
      )}
    </>
  );
}
