import { useEffect } from 'preact/hooks';
import type { GameDeclaration } from '../../../../rules/editor/browser-games.ts';
import { loadGifts } from '../../rules/gifts/index.ts';
import { Icon, JA_VIEWER } from '../../ui/index.ts';
import type { PhoneGame } from './phone-game.ts';
import type { PhoneRule } from './rule-changes.ts';

/** What must be known of the rules to read them, whether they are shown narrow or wide. */

export interface RulesProps {
  game: PhoneGame;
  declaration: GameDeclaration;
  rules: readonly PhoneRule[];
}

export function AboutRules({ game, declaration, rules }: RulesProps) {
  const { note } = declaration.settings?.find(({ type }) => type === 'rules') ?? {};
  const needsGifts = rules.some(({ trigger }) => trigger?.type === 'gift');
  useEffect(() => {
    if (needsGifts) void loadGifts();
  }, [needsGifts]);
  return (
    <>
      <p class="phone-rules-about">
        <span>視聴者から何が来たら、ゲームで何が起きるか。</span>
        <span>{game.set ? '当たった行は全部起きます。鍵の印の行はパソコンのゲームタブで直します。' : note}</span>
        <span class="phone-sides">
          <span class="side-as">▲お助け</span>
          <span class="side-sb">▼妨害</span>
        </span>
      </p>
      {rules.some(({ trigger }) => trigger?.type === 'coin') && (
        <p class="phone-rules-about">
          コインはギフト1個の値段で見ます（1コインを100個まとめて投げても「100コイン」にはなりません）。
        </p>
      )}
    </>
  );
}

/** The game isn't signed in, and shows only what the rule has with it: this page's own list of gifts doesn't help it. */
export function WithoutPicture({ rules }: Pick<RulesProps, 'rules'>) {
  const names = rules.flatMap(({ trigger, image }) =>
    trigger?.type === 'gift' && !image && !trigger.giftImage ? trigger.giftName || '(名前なし)' : [],
  );
  if (names.length === 0) return null;
  return (
    <p class="phone-missing">
      <Icon name="warn" />
      <span>
        {`次のギフトは画像が見つからないので、ゲームでは絵文字で出ます：${names.join(JA_VIEWER() ? '、' : ', ')}。行を押してギフトを選び直すか、画像を選んでください。`}
      </span>
    </p>
  );
}
