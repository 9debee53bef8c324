import type { StoredRule } from '../../../../rules/editor/browser-games.ts';

/** A rule on this page. Its key stays the same for as long as the page lives, also when it gets its row in the set. */
export type PhoneRule = StoredRule & { readonly key: string };

/** What the streamer did to the list. It is done again on whatever the site has by then, so nobody's work is lost. */
export type RuleChange =
  | { is: 'added'; rule: PhoneRule /** Above which one it stands: null for the end. */; above: string | null }
  | { is: 'written'; key: string; rule: StoredRule }
  | { is: 'removed'; key: string }
  | { is: 'moved'; key: string; above: string | null };

/** What is gone by then stays gone. Row, switch and lock are the site's word, whatever the form still remembers. */
export function changed(rules: readonly PhoneRule[], change: RuleChange): readonly PhoneRule[] {
  switch (change.is) {
    case 'added':
      return rules.some(({ key }) => key === change.rule.key) ? rules : placed(rules, change.rule, change.above);
    case 'written':
      return rules.map((rule) => (rule.key === change.key ? written(rule, change.rule) : rule));
    case 'removed':
      return rules.filter(({ key }) => key !== change.key);
    case 'moved': {
      const rule = rules.find(({ key }) => key === change.key);
      if (!rule || change.above === change.key) return rules;
      return placed(
        rules.filter((one) => one !== rule),
        rule,
        change.above,
      );
    }
  }
}

/** Beside its neighbour. Without it, a new rule stands first, as it was made. */
function placed(rules: readonly PhoneRule[], rule: PhoneRule, above: string | null): readonly PhoneRule[] {
  if (above === null) return [...rules, rule];
  const at = rules.findIndex(({ key }) => key === above);
  return at < 0 ? [rule, ...rules] : [...rules.slice(0, at), rule, ...rules.slice(at)];
}

function written(now: PhoneRule, wanted: StoredRule): PhoneRule {
  const { _aid, _off, _ro, key } = now;
  const { _aid: _1, _off: _2, _ro: _3, ...content } = wanted;
  return {
    ...content,
    ...(_aid !== undefined && { _aid }),
    ...(_off !== undefined && { _off }),
    ...(_ro !== undefined && { _ro }),
    key,
  };
}

/** What the site stores of it. */
export function storedForm({ key, ...rule }: PhoneRule): StoredRule {
  return rule;
}
