import { Icon } from '../../ui/index.ts';

interface FoldBarProps {
  game: string;
  isOpen: boolean;
  onToggle(): unknown;
}

/** For a game that needs no other overlays: its own screen comes first, and the others wait below. */
export function FoldBar({ game, isOpen, onToggle }: FoldBarProps) {
  return (
    <>
      <p class="overlays-hint">{`「${game}」は、下の画面を配信ソフトに貼れば動きます。`}</p>
      <button type="button" class="overlays-fold" aria-expanded={isOpen} onClick={onToggle}>
        <Icon name={isOpen ? 'shut' : 'open'} />
        ほかにも映したい人向け：ギフト一覧・スマートバー
        <small>{`（なくても「${game}」は動きます）`}</small>
      </button>
    </>
  );
}
