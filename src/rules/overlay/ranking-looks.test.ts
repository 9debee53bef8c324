import { expect, test } from 'vitest';
import { changeOfRankLook, rankLookOf } from './ranking-looks.ts';

test('a ranking that never had a look shows that of the gift ranking, and keeps it from its first change on', () => {
  const record = { rankTitle: '王様', rankCount: 5, rankCommentTitle: '隊長', later: 1 };
  expect(rankLookOf(record, 'like')).toEqual({ rankTitle: '王様', rankCount: 5 });
  expect(rankLookOf(record, 'comment')).toEqual({ rankTitle: '隊長', rankCount: 5 });
  expect(changeOfRankLook(record, 'like', { rankCount: 3 })).toEqual({ rankLikeTitle: '王様', rankLikeCount: 3 });
  expect(changeOfRankLook(record, 'gift', { rankCount: 3 })).toEqual({ rankCount: 3 });
});
