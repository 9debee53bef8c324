import { computed, signal } from '@preact/signals';
import { NEWS_ID } from '../../../../../rules/editor/season-news.ts';
import { siteOrigin } from '../../../boot.ts';
import { remember, remembered } from '../../../saving/browser-storage.ts';
import { ask } from '../../../saving/request.ts';
import { createStore } from '../../../saving/store.ts';
import { languages } from '../../../ui/index.ts';
import { newsLocal, readNews } from './news-list.ts';

/** What has changed in the program, as the member site tells it. */

const SEEN = 'qvr-news-seen';

/** Until the site has answered. */
const BUILT_IN = readNews([
  {
    date: '2026-08-22',
    kind: 'fix',
    title: '設定を変えた直後に画面を移ると、変更が消える問題を直しました',
    en: { title: 'Fixed an issue where changes were lost if you switched screens right after changing a setting' },
  },
]);

const file = createStore(async () => {
  const answer = await ask<{ items?: unknown }>('GET', `${siteOrigin()}/news.json`);
  if (!answer.ok) return answer;
  const items = readNews(answer.data.items);
  return items.length > 0 ? { ...answer, data: items } : { ...answer, ok: false, data: {} };
});

export const news = computed(() => newsLocal(file.value.value ?? BUILT_IN, languages().page));

/** Reads them once, and again only after a failure. */
export async function loadNews(): Promise<void> {
  const { is } = file.state.peek();
  if (is === 'unread' || is === 'failed') await file.read();
}

const seen = signal(remembered(SEEN));
export const newsSeen = () => seen.value === NEWS_ID;
export const unseenNews = computed(() => (newsSeen() ? '' : '新しいお知らせがあります'));

export function markNewsSeen(): void {
  seen.value = NEWS_ID;
  remember(SEEN, NEWS_ID);
}
