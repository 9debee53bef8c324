import type { ComponentChildren } from 'preact';
import type { GameDeclaration } from '../../../../../rules/editor/browser-games.ts';
import type { WebSound } from '../../../../../rules/editor/rules.ts';
import { Badge, Button, Icon, IconButton, Picture } from '../../../ui/index.ts';
import { shownEffect } from '../effects.ts';
import { openRule, openSound, refuseLocked } from '../opened-rule.ts';
import type { PhoneGame } from '../phone-game.ts';
import type { PhoneRule } from '../rule-changes.ts';
import { CausePicture, RuleSwitch } from '../rule-row.tsx';
import { copyRule, removeRule } from '../rule-sheet/saving.ts';
import { tellAnswer } from '../screen-news.ts';
import { testRule, waitingTests } from '../test-runs.ts';
import { CAUSES, isCause, triggerText } from '../triggers.ts';

interface WideRowProps {
  rule: PhoneRule;
  order: ComponentChildren;
  game: PhoneGame;
  declaration: GameDeclaration;
}

/** A rule with all that can be done to it. */
export function WideRow({ rule, order, game, declaration }: WideRowProps) {
  const { key, trigger, effect, label, note, image, sound, _off, _ro } = rule;
  const shown = shownEffect(declaration, effect);
  const waiting = waitingTests.value.get(key) ?? 0;
  const type = trigger?.type;
  return (
    <article class={`wide-rule ${_off ? 'phone-rule-off' : ''}`}>
      {order}
      <button type="button" class="phone-rule-open" onClick={() => openRule(game, key)}>
        <CausePicture trigger={trigger} />
        <span class="phone-rule-text">
          {isCause(type) && <Badge kind="quiet">{CAUSES[type].label}</Badge>}
          <strong>
            {_ro ? <Icon name="lock" /> : null}
            <span>{triggerText(trigger)}</span>
          </strong>
        </span>
        <span class={`phone-picture ${image ? '' : 'phone-picture-none'}`} title="アクション画像">
          <Picture address={image} />
        </span>
        <span class="phone-rule-text">
          <strong class={`side-${shown.side}`}>{label || shown.label}</strong>
          {label && label !== shown.label && <small>{`起きること：${shown.label}`}</small>}
          {note && <small data-no-i18n>{note}</small>}
        </span>
      </button>
      <div class="wide-rule-live">
        <RuleSwitch rule={rule} game={game} />
        <Button
          icon={waiting > 0 ? 'timer' : 'play'}
          presses="each"
          onPress={() => testRule(game, key, (said) => tellAnswer(game, said))}
        >
          {waiting > 0 ? <span dir="ltr">{`×${waiting}`}</span> : '実行'}
        </Button>
      </div>
      <div class="wide-rule-more">
        <Button
          kind="quiet"
          icon={sound?.url ? undefined : 'speaker'}
          title={sound?.url ? '音を変える' : '音を追加'}
          onPress={() => refuseLocked(rule) || openSound(key)}
        >
          {sound?.url ? <SoundName sound={sound} /> : '追加'}
        </Button>
        <IconButton icon="copy" label="コピー" onPress={() => copyRule({ game, declaration, key })} />
        <IconButton danger icon="trash" label="削除" onPress={() => refuseLocked(rule) || removeRule({ game, key })} />
      </div>
    </article>
  );
}

function SoundName({ sound: { name, volume = 100 } }: { sound: WebSound }) {
  return (
    <span class="wide-sound">
      <span {...(name && { 'data-no-i18n': true })}>{name || '(音源)'}</span>
      <small dir="ltr">{`Vol ${volume}%`}</small>
    </span>
  );
}
