import { useContext, useEffect } from 'preact/hooks';
import type { Step } from '../../../../../rules/records.ts';
import { asList, isKeyOf } from '../../../../../rules/values.ts';
import { gameArt } from '../../../devices/pc-games/index.ts';
import {
  drawOf,
  openOverlay,
  openTemplate,
  overlayCard,
  placeIn,
  SharedTemplate,
  TemplateTabs,
} from '../../../overlay/overlay-cards/index.ts';
import { Button, type IconName, Select } from '../../../ui/index.ts';
import { actions, openedRule } from '../../rule-list/index.ts';
import { LeaveRule } from '../leave-rule.ts';
import type { StepKind, StepOffers, StepProps } from '../step-kind.ts';
import { hitChoices, outcomeHitParse, outcomeHitVal, withHit, withoutHit } from './hits.ts';

/** Steps that draw something on an overlay, and what each result sets off. */

interface Source {
  card: string;
  title: string;
  does: string;
  icon: IconName;
  /** What its three lists are called when the card can't be read. */
  names: readonly string[];
  open: string;
  offer: { label: string; note: string; art: string };
}

const SOURCES = {
  wheel: {
    card: 'roulette-wheel',
    title: 'ルーレット',
    does: 'オーバーレイのルーレットを回す',
    icon: 'wheel',
    names: ['罰ゲーム', 'おみくじ', 'くじ引き'],
    open: 'オーバーレイの「ルーレット」を開く',
    offer: {
      label: 'オーバーレイの「ルーレット」のカード',
      note: '盤が回って項目が1つ決まる',
      art: 'step/roulette',
    },
  },
  gacha: {
    card: 'kit-gacha',
    title: 'ガチャ',
    does: 'オーバーレイのガチャを引く',
    icon: 'egg',
    names: ['ガチャ', 'ごほうびガチャ', '罰ゲームガチャ'],
    open: 'オーバーレイの「ガチャ」を開く',
    offer: { label: 'オーバーレイの「ガチャ」のカード', note: 'ガチャを回して景品が1つ出る', art: 'step/gacha' },
  },
} satisfies Record<string, Source>;
type DrawStepType = keyof typeof SOURCES;

export function loadDraws(): void {
  for (const { card } of Object.values(SOURCES)) void readCard(card);
}

async function readCard(id: string) {
  const card = overlayCard(id);
  if (card && !(card.savesChanges.peek() && card.definition.peek())) await card.read();
}

export function offeredDraws(): StepOffers[] {
  return (Object.keys(SOURCES) as DrawStepType[]).map((type) => {
    const { card: id, icon, names, offer } = SOURCES[type];
    const card = overlayCard(id);
    const isReading = !card?.isRead.value;
    const own = card && drawOf(card)?.templates.names;
    return {
      id,
      label: offer.label,
      note: offer.note,
      icon,
      wide: gameArt(offer.art),
      isReading,
      // A name that changes under the hand would bring another list.
      picks: (isReading ? [] : (own ?? names)).map((name, tpl) => ({
        id: `${id}:${tpl}`,
        label: name,
        create: () => ({ type, target: type, tpl }),
      })),
    };
  });
}

export function drawKind(type: DrawStepType): StepKind {
  return {
    name: () => SOURCES[type].does,
    offer: null,
    Fields: DrawFields,
    More: DrawResults,
  };
}

/** What hangs on the items of a list would belong to others as long as the list isn't saved. False when it can't be. */
export async function saveDrawnLists(steps: readonly Step[]): Promise<boolean> {
  const cards = steps.flatMap(({ type }) => (isKeyOf(SOURCES, type) && overlayCard(SOURCES[type].card)) || []);
  const saved = await Promise.all(cards.map((card) => card.flush()));
  return saved.every(Boolean);
}

const sourceOf = ({ type }: Step): Source => SOURCES[type as DrawStepType];

/** The card, as soon as changes of it would be kept. */
function knownCard({ card: id }: Source) {
  const card = overlayCard(id);
  return card?.savesChanges.value && drawOf(card) ? card : null;
}

function DrawFields({ step, onChange }: StepProps) {
  const source = sourceOf(step);
  useEffect(() => void readCard(source.card), [source]);
  const card = knownCard(source);
  const templates = card && drawOf(card)?.templates;
  if (templates) {
    const chosen = placeIn(step.tpl);
    return (
      <TemplateTabs
        templates={templates}
        chosen={chosen}
        onChoose={(tpl) => {
          // The hits belong to the items of the former list.
          const { hits, ...rest } = step;
          if (tpl !== chosen) onChange({ ...rest, tpl });
        }}
      />
    );
  }
  if (!overlayCard(source.card)?.isRead.value) return <span class="step-word">読み込み中…</span>;
  return (
    <>
      <span class="step-word">カードの設定を読み込めませんでした。このアクションは保存できます。</span>
      <Button dense onPress={() => readCard(source.card)}>
        もう一度読み込む
      </Button>
    </>
  );
}

function DrawResults({ step, onChange, onChangeAll }: StepProps) {
  const source = sourceOf(step);
  const leave = useContext(LeaveRule);
  const card = knownCard(source);
  if (!card) return null;
  const tpl = placeIn(step.tpl);
  const openCard = async () => {
    if (!(await leave())) return;
    openTemplate(card, tpl);
    openOverlay(source.card);
  };
  const isSameList = (other: Step) => other.type === step.type && placeIn(other.tpl) === tpl;
  return (
    <div class="step-draw">
      <SharedTemplate
        card={card}
        index={tpl}
        actions={
          <Button dense icon={source.icon} onPress={openCard}>
            {source.open}
          </Button>
        }
        besideItem={(place) => {
          const value = outcomeHitVal(asList(step.hits)[place]);
          return (
            <div class={`step-hit ${value ? 'step-hit-set' : ''}`}>
              <span class="step-word">当たったら</span>
              <Select
                bare
                dense
                label="当たったら"
                value={value}
                options={hitChoices(value, actions.value ?? [], openedRule.value?.rule?.id)}
                onChange={(chosen) => onChange(withHit(step, place, outcomeHitParse(chosen)))}
              />
            </div>
          );
        }}
        onRemove={(place) => onChangeAll((other) => (isSameList(other) ? withoutHit(other, place) : other))}
      />
      <p class="field-note">
        {`・名前と項目は、オーバーレイの「${source.title}」のカードと同じ物です（ここで変えると、カードも変わります）。`}
        <br />
        ・「当たったら」はこのアクションだけの設定です。Win・ゴールは今のセットの数が動きます。
      </p>
    </div>
  );
}
