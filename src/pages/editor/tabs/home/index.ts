import { registerTab } from '../../frame/tabs.ts';
import { gpPopRead } from '../../sets/games/index.ts';
import { HomeTab } from './home-tab.tsx';
import { loadNews, markNewsSeen, unseenNews } from './news/news.ts';
import { NewsView } from './news/news-view.tsx';
import { homePlace, registerHomeView } from './views.ts';
import { rvLoad } from './votes/votes.ts';

/** Where a newcomer finds the next step, and an old hand what is new. */
export { newsSeen } from './news/news.ts';
export { type NextStep, registerNextStep } from './next-step.ts';
export { openOverlaySentTo } from './pickup/open-way.ts';
export { registerHomeView, setHomeView } from './views.ts';

export function startHome(): void {
  registerTab({
    name: 'home',
    label: 'ホーム',
    view: HomeTab,
    place: homePlace,
    news: unseenNews,
    onShow() {
      void loadNews();
      void gpPopRead();
      void rvLoad();
    },
  });
  registerHomeView({
    name: 'updates',
    label: '更新情報',
    icon: 'news',
    text: '新機能・改善・修正のお知らせです。いちばん下がサービスの始まりです。',
    view: NewsView,
    news: unseenNews,
    onShow() {
      markNewsSeen();
      void loadNews();
    },
  });
}
