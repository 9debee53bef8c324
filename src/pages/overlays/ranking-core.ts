import { startRanking } from './ranking/index.ts';

/** The ranking for pages of other hosts. */
const { __RANKING_NO_AUTOPOLL, __RANK_SETTINGS } = window;
window.RankingCore = startRanking({ settings: __RANK_SETTINGS, polls: !__RANKING_NO_AUTOPOLL });
