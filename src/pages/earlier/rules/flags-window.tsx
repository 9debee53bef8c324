import { streamerData } from '../page/streamer-data.ts';
import { CategoryWindow } from './category-window.tsx';

/** The streamer's categories of rules, one list for all sets. */
export function FlagsWindow({ onClose }: { onClose(): unknown }) {
  return (
    <CategoryWindow
      title="フラグ管理"
      items={streamerData.value?.flags ?? []}
      words={{
        none: 'フラグがありません。下のフォームから追加してください。',
        name: 'フラグ名',
        example: 'フラグ名（例：妨害／お助け）',
        add: '新しいフラグを追加',
        afterwards: 'このフラグを設定したアクションは「未分類」に戻ります（アクション自体は削除されません）。',
      }}
      commands={{ create: 'createFlag', update: 'updateFlag', remove: 'deleteFlag', reorder: 'reorderFlags' }}
      onClose={onClose}
    />
  );
}
