import { useMemo } from 'preact/hooks';
import type { GameDeclaration } from '../../../../rules/editor/browser-games.ts';
import { Failed, Reading, Sheet } from '../../ui/index.ts';
import { closeRule, type OpenedRule } from './opened-rule.ts';
import type { PhoneGame } from './phone-game.ts';
import { useLater } from './use-later.ts';

interface OpenedSheetProps {
  game: PhoneGame;
  declaration: GameDeclaration;
  opened: OpenedRule;
}

const loadSheet = () => import('./rule-sheet/index.ts');

/** The rule that was pressed. The sheet rises at once, whenever what stands in it has come. */
export function OpenedSheet({ game, declaration, opened: { key, sound } }: OpenedSheetProps) {
  const { part, hasFailed, retry } = useLater(loadSheet);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever comes from elsewhere meanwhile, it is one form.
  const editing = useMemo(() => part?.editRule(game, declaration, key), [part]);
  if (part && key && sound) return <part.SoundSheet game={game} ruleKey={key} />;
  return (
    <Sheet
      look="sheet-rule"
      title={key ? 'ルールを編集' : '新しいルール'}
      onClose={() => (part && editing ? part.leaveRule(editing) : closeRule())}
      foot={part && editing && <part.RuleFoot editing={editing} />}
    >
      {part && editing ? (
        <part.RuleForm editing={editing} />
      ) : hasFailed ? (
        <Failed text="読み込めませんでした。通信を確認してください。" onRetry={retry} />
      ) : (
        <Reading />
      )}
    </Sheet>
  );
}
