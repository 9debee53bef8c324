import { useEffect, useState } from 'preact/hooks';
import { ovById } from '../../../../rules/overlay/catalogue/shelves.ts';
import type { Step } from '../../../../rules/records.ts';
import { boot } from '../../boot.ts';
import { loadSendGames, retrySendGames, sendGamesState } from '../../devices/pc-games/index.ts';
import { markedTab } from '../../frame/tabs.ts';
import { KindIcon, ovBetaOn } from '../../overlay/overlay-cards/index.ts';
import { Badge, Button, Chip, Icon, Menu, Picture } from '../../ui/index.ts';
import { newWait } from './kinds/wait.tsx';
import type { StepOffer, StepOffers } from './step-kind.ts';
import { STEP_TABS } from './step-offers.ts';

interface StepMenuProps {
  onAdd(step: Step): unknown;
}

interface AddStepsProps extends StepMenuProps {
  /** To what the rules of ready-made sets do. */
  onReadyParts(): unknown;
}

/** The buttons below a rule's steps. */
export function AddSteps({ onAdd, onReadyParts }: AddStepsProps) {
  return (
    <div class="step-add">
      <Menu
        button={
          <>
            <Icon name="plus" />
            追加
          </>
        }
      >
        {(close) => (
          <StepMenu
            onAdd={(step) => {
              // First, or the focus would go back to the button.
              close();
              onAdd(step);
            }}
          />
        )}
      </Menu>
      <Button kind="quiet" icon="hourglass" onPress={() => onAdd(newWait())}>
        待機
      </Button>
      <Button kind="quiet" icon="puzzle" onPress={onReadyParts}>
        テンプレート
      </Button>
    </div>
  );
}

function StepMenu({ onAdd }: StepMenuProps) {
  const [name, setName] = useState(markedTab.peek()?.name === 'real' ? 'real' : 'game');
  const tab = STEP_TABS.find((one) => one.name === name);
  useEffect(() => tab?.load?.(), [tab]);
  const offers = tab?.offers() ?? [];
  const haveArt = offers.some(({ wide, square }) => wide || square);
  return (
    <div class="step-menu">
      <div class="step-tabs">
        {STEP_TABS.filter(({ offers }) => offers().length > 0).map((one) => (
          <Chip key={one.name} icon={one.icon} chosen={one === tab} onPress={() => setName(one.name)}>
            {one.label}
          </Chip>
        ))}
      </div>
      <div class="step-offers">
        {offers.map((offer) => (
          <Offer key={offer.id} offer={offer} hasArt={haveArt} onAdd={onAdd} />
        ))}
      </div>
      {name === 'game' && boot.STUDIO_GAME_SEND && <MoreGames />}
    </div>
  );
}

interface OfferProps extends StepMenuProps {
  offer: StepOffer | StepOffers;
  /** It stands among others with pictures. */
  hasArt: boolean;
}

function Offer({ offer, hasArt, onAdd }: OfferProps) {
  const { id, label, note, icon, wide, square } = offer;
  const overlay = ovById(id);
  const add = ({ create }: Pick<StepOffer, 'create'>) => {
    const step = create();
    if (step) onAdd(step);
  };
  const look = `step-offer ${hasArt ? 'step-offer-art' : ''}`;
  const content = (
    <>
      <span class="step-art">
        <Picture address={wide}>
          <Picture address={square}>{overlay ? <KindIcon {...overlay} /> : <Icon name={icon} />}</Picture>
        </Picture>
      </span>
      <span class="step-offer-text">
        <strong>{label}</strong>
        {overlay && ovBetaOn(overlay) && <Badge kind="amber">β版</Badge>}
        {note && <span>{note}</span>}
      </span>
    </>
  );
  if ('create' in offer) {
    return (
      <button type="button" class={look} onClick={() => add(offer)}>
        {content}
      </button>
    );
  }
  return (
    <fieldset class={`${look} step-offers-picks`} aria-label={label}>
      {content}
      <div>
        {offer.isReading && <span class="ring" />}
        {offer.picks.map((pick) => (
          <Button key={pick.id} dense onPress={() => add(pick)}>
            <span data-no-i18n>{pick.label}</span>
          </Button>
        ))}
      </div>
    </fieldset>
  );
}

/** Those that rules can send to come from the member site. */
function MoreGames() {
  useEffect(loadSendGames, []);
  const { is } = sendGamesState.value;
  if (is === 'there') return null;
  if (is === 'failed') return <Button onPress={retrySendGames}>もう一度読み込む</Button>;
  return <p class="field-note">ゲームを読み込み中…</p>;
}
