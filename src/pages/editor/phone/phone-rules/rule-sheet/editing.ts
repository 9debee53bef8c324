import { type ReadonlySignal, signal } from '@preact/signals';
import type { GameDeclaration, StoredRule } from '../../../../../rules/editor/browser-games.ts';
import { effectOf, ownPicture } from '../effects.ts';
import type { PhoneGame } from '../phone-game.ts';
import { type PhoneRule, storedForm } from '../rule-changes.ts';
import { newRuleKey } from '../set-rules.ts';
import { CAUSES } from '../triggers.ts';
import { newRule, withinBounds } from './rule-draft.ts';

/** One opening of the sheet. The list knows nothing of the draft until it is saved. */
export interface RuleEditing {
  readonly game: PhoneGame;
  readonly declaration: GameDeclaration;
  /** The rule's own. A new one has it before it is saved. */
  readonly key: string;
  readonly isNew: boolean;
  readonly draft: ReadonlySignal<StoredRule>;
  /** The draft as the sheet was opened. */
  readonly opened: StoredRule;
  change(fields: Partial<StoredRule>): void;
  /** What was set for another effect says nothing of this one. Its picture comes along, unless the streamer has decided. */
  chooseEffect(effect: string): void;
  removePicture(): void;
}

export function editRule(game: PhoneGame, declaration: GameDeclaration, key: string | null): RuleEditing {
  const stored = key === null ? undefined : findRule(game, key);
  const pictureOf = (effect: string) => ownPicture(effectOf(declaration, effect), game.game);
  const draft = signal(stored ? openForm(stored, declaration) : newRule(declaration));
  let isPictureRemoved = false;

  function showPicture(image: string) {
    const { image: _, ...rule } = draft.peek();
    draft.value = image ? { ...rule, image } : rule;
  }
  if (!stored) showPicture(pictureOf(draft.peek().effect));
  const opened = draft.peek();

  return {
    game,
    declaration,
    key: stored?.key ?? newRuleKey(),
    isNew: !stored,
    draft,
    opened,
    change(fields) {
      if (fields.image) isPictureRemoved = false;
      draft.value = { ...draft.peek(), ...fields };
    },
    chooseEffect(effect) {
      const { params: _, ...rule } = draft.peek();
      if (effect === rule.effect) return;
      const isOpen = rule.image ? rule.image === pictureOf(rule.effect) : !isPictureRemoved;
      draft.value = { ...rule, effect };
      if (isOpen) showPicture(pictureOf(effect));
    },
    removePicture() {
      isPictureRemoved = true;
      showPicture('');
    },
  };
}

export function findRule({ rules }: PhoneGame, key: string): PhoneRule | undefined {
  return rules.list.peek()?.find((rule) => rule.key === key);
}

/** Older ones may have no cause. */
function openForm(rule: PhoneRule, declaration: GameDeclaration): StoredRule {
  const { trigger, params, ...stored } = storedForm(rule);
  return {
    ...stored,
    trigger: trigger ?? CAUSES.gift.first,
    ...(params && { params: withinBounds(params, effectOf(declaration, rule.effect)) }),
  };
}
