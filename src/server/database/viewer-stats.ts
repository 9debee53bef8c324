import { metricOf, RANKING_METRICS, type RankingMetric } from '../../rules/overlay/overlay-payload.ts';
import { numberOr } from '../../rules/values.ts';
import { textOrNull } from './columns.ts';
import type { Connection } from './connection.ts';

/**
 * What each viewer has sent in this live broadcast: the only place of these totals, and all that the rankings show.
 * Viewers are known by the platform's id as text. An event whose viewer is not known counts for nobody.
 */
export interface ViewerStats {
  /** Adds the gift's coins. */
  addViewerGift: AddToViewer;
  addViewerLike: AddToViewer;
  addViewerComment: AddToViewer;
  /** Who was counted by name alone, for nothing else was known, turns out to have this id. */
  joinViewer(name: string, viewerId: string): void;
  getViewerStatsAll(): ViewerRow[];
  /** The leading viewers of a metric, without those who have nothing of it. */
  getTopViewers(count: unknown, metric?: unknown): ViewerRow[];
  deleteViewerStats(): void;
  /** Sets one total of every viewer to 0 and forgets the viewers who then have none. */
  zeroViewerMetric(metric?: unknown): void;
}

/** An event without a nickname clears the stored one; one without a picture keeps it, since comments often have none. */
type AddToViewer = (viewerId: unknown, nickname: unknown, avatarUrl: unknown, amount: unknown) => void;

export interface ViewerRow {
  viewer_id: string;
  nickname: string | null;
  avatar_url: string | null;
  gift_total: number;
  like_total: number;
  comment_total: number;
}

/** A viewer's id, name and picture, and how much is added. */
type Addition = [string, string | null, string | null, number];

export function createViewerStats(connection: Connection): ViewerStats {
  const stmts = prepareStatements(connection);
  /** By viewer, what couldn't be written, as on a full disk. It follows as soon as anything can be. */
  const missed = {
    gift: new Map<string, Addition>(),
    like: new Map<string, Addition>(),
    comment: new Map<string, Addition>(),
  };

  const adder =
    (metric: RankingMetric): AddToViewer =>
    (viewerId, nickname, avatarUrl, amount) => {
      const key = textOrNull(viewerId);
      const added = numberOr(amount, 0);
      if (!stmts || !key || added <= 0) return;
      const looks = [textOrNull(nickname), textOrNull(avatarUrl)] as const;
      try {
        stmts[metric].add.run(key, ...looks, added);
      } catch (error) {
        missed[metric].set(key, [key, ...looks, added + (missed[metric].get(key)?.[3] ?? 0)]);
        throw error;
      }
      for (const late of RANKING_METRICS) {
        for (const [viewer, addition] of missed[late]) {
          stmts[late].add.run(...addition);
          missed[late].delete(viewer);
        }
      }
    };

  return {
    addViewerGift: adder('gift'),
    addViewerLike: adder('like'),
    addViewerComment: adder('comment'),
    joinViewer: (name, viewerId) => stmts?.join(name, viewerId),
    getViewerStatsAll: () => stmts?.all.all() ?? [],
    getTopViewers(count, metric) {
      // SQLite refuses a limit that is not a whole number of its own range.
      const limit = Math.floor(Math.min(Number(count), Number.MAX_SAFE_INTEGER));
      return limit > 0 ? (stmts?.[metricOf(metric)].top.all(limit) ?? []) : [];
    },
    deleteViewerStats() {
      stmts?.deleteAll.run();
      for (const metric of RANKING_METRICS) missed[metric].clear();
    },
    zeroViewerMetric(metric) {
      stmts?.[metricOf(metric)].zero();
      missed[metricOf(metric)].clear();
    },
  };
}

/** Without the table there are no rankings, but everything else works. */
function prepareStatements(connection: Connection) {
  try {
    const deleteEmpty = connection.prepare(
      'DELETE FROM viewer_stats WHERE gift_total = 0 AND like_total = 0 AND comment_total = 0',
    );
    const forTotal = (total: `${RankingMetric}_total`) => {
      const zeroAll = connection.prepare(`UPDATE viewer_stats SET ${total} = 0 WHERE ${total} <> 0`);
      return {
        add: connection.prepare<Addition>(
          `INSERT INTO viewer_stats (viewer_id, nickname, avatar_url, ${total}) VALUES (?, ?, ?, ?)
           ON CONFLICT (viewer_id) DO UPDATE SET ${total} = ${total} + excluded.${total},
             nickname = excluded.nickname, avatar_url = coalesce(excluded.avatar_url, avatar_url)`,
        ),
        top: connection.prepare<[number], ViewerRow>(
          `SELECT * FROM viewer_stats WHERE ${total} <> 0 ORDER BY ${total} DESC, viewer_id LIMIT ?`,
        ),
        zero: connection.transaction(() => {
          zeroAll.run();
          deleteEmpty.run();
        }),
      };
    };
    const totals = {
      gift: forTotal('gift_total'),
      like: forTotal('like_total'),
      comment: forTotal('comment_total'),
    };
    // Another platform's id can read like a name, but its viewer isn't called by it.
    const takeNamed = connection.prepare<[string], ViewerRow>(
      'DELETE FROM viewer_stats WHERE viewer_id = ? AND nickname = viewer_id RETURNING *',
    );
    return {
      ...totals,
      join: connection.transaction((name: string, viewerId: string) => {
        const named = takeNamed.get(name);
        if (!named) return;
        for (const metric of RANKING_METRICS) {
          totals[metric].add.run(viewerId, name, named.avatar_url, named[`${metric}_total`]);
        }
      }),
      all: connection.prepare<[], ViewerRow>('SELECT * FROM viewer_stats ORDER BY gift_total DESC, viewer_id'),
      deleteAll: connection.prepare('DELETE FROM viewer_stats'),
    };
  } catch (error) {
    console.error('[viewer-stats] prepare に失敗:', error);
    return null;
  }
}
