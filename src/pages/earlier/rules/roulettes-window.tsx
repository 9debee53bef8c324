import type { ActionSet } from '../../../rules/records.ts';
import { SoundSettings } from '../../editor/rules/roulettes/roulette-sound.tsx';
import { countOf } from '../../editor/rules/roulettes/roulette-window.tsx';
import { CategoryWindow } from './category-window.tsx';

/** The set's groups of gifts, which steps spin, and what the wheel sounds like. */
export function RoulettesWindow({ set, onClose }: { set: ActionSet; onClose(): unknown }) {
  return (
    <CategoryWindow
      title="ルーレットタグ管理"
      items={set.roulettes}
      noteOf={countOf}
      words={{
        none: 'ルーレットタグがありません。下のフォームから追加してください。',
        name: 'タグ名',
        example: 'タグ名（例：低額／妨害）',
        add: '新しいタグを追加',
        afterwards: 'このタグを使うルーレットアクションは回す対象が無くなります（アクション自体は残ります）。',
      }}
      commands={{
        create: 'createRoulette',
        update: 'updateRoulette',
        remove: 'deleteRoulette',
        reorder: 'reorderRoulettes',
      }}
      owner={{ setId: set.id }}
      onClose={onClose}
    >
      <SoundSettings mutes />
    </CategoryWindow>
  );
}
