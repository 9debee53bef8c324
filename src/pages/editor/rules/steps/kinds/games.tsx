import { useEffect } from 'preact/hooks';
import type { SendGame, SendGameParam, SendGamePick } from '../../../../../rules/editor/games.ts';
import type { Step } from '../../../../../rules/records.ts';
import { STEP_MAX_REPEAT } from '../../../../../rules/steps.ts';
import { textOf } from '../../../../../rules/text.ts';
import { asRecord, clamp, numberOr } from '../../../../../rules/values.ts';
import {
  currentPick,
  loadSendGames,
  retrySendGames,
  sendGameById,
  sendGamesState,
} from '../../../devices/pc-games/index.ts';
import { Button, parseNumber, Select, TextField, TickBox } from '../../../ui/index.ts';
import { gameRepeats, webGameRepeats } from '../repeats.ts';
import type { StepKind, StepProps } from '../step-kind.ts';

const amountMax = ({ game }: Step) => sendGameById(game)?.amountMax ?? STEP_MAX_REPEAT;
const name = ({ game }: Step) => sendGameById(game)?.name || textOf(game || 'ゲーム');

/** A game on this computer. */
export const game: StepKind = {
  name,
  offer: null,
  repeats: gameRepeats(amountMax),
  Fields: PickField,
  Panel: TimeField,
};

/** A game in the browser. */
export const webgame: StepKind = {
  name,
  offer: null,
  repeats: webGameRepeats(amountMax),
  Fields: PickField,
  Panel: ({ step, onChange }) =>
    pickOf(step)?.params?.map((param) => (
      <ParamField
        key={param.k}
        {...param}
        value={numberOr(asRecord(step.params)[param.k], null)}
        onChange={(value) => onChange(withParam(step, param.k, value))}
      />
    )),
};

export function newGameStep({ id, kind, picks }: SendGame): Step {
  const type = kind === 'web' ? { type: 'webgame', target: 'webgame' } : { type: 'game' };
  return { ...type, game: id, pick: picks?.[0]?.id ?? '', amount: 1 };
}

function pickOf(step: Step): SendGamePick | undefined {
  const { pick } = currentPick(step);
  return sendGameById(step.game)?.picks?.find(({ id }) => id === pick);
}

/** What the game is to do. */
function PickField({ step, onChange }: StepProps) {
  useEffect(loadSendGames, []);
  const state = sendGamesState.value;
  if (state.is === 'failed') {
    return (
      <>
        <span class="step-word">ゲームの一覧を読み込めませんでした（ゲームを選んでいない行は保存されません）</span>
        <Button dense onPress={retrySendGames}>
          もう一度読み込む
        </Button>
      </>
    );
  }
  if (state.is !== 'there') return <span class="step-word">一覧を読み込み中…</span>;

  const pick = textOf(currentPick(step).pick ?? '');
  const game = sendGameById(step.game);
  if (!game) return <span class="step-word">{`このゲームは今は使えません（保存済み: ${pick}）`}</span>;
  const { picks = [], pickLabel = 'すること' } = game;
  const isOffered = picks.some(({ id }) => id === pick);
  return (
    <Select
      bare
      dense
      label={pickLabel}
      value={pick}
      options={[
        ...(isOffered ? [] : [{ value: pick, label: pick ? `保存済み: ${pick}（今は使えません）` : '（選択）' }]),
        ...picks.map(({ id, label, group }) => ({ value: id, label, group })),
      ]}
      onChange={(id) => onChange(withPick(step, id))}
    />
  );
}

/** Only what lasts a while has one. */
function TimeField({ step, onChange }: StepProps) {
  const usual = pickOf(step)?.time;
  if (!usual) return null;
  const most = sendGameById(step.game)?.timeMax ?? 600;
  const time = numberOr(step.time, null);
  return (
    <TextField
      dense
      label={`秒数（1〜${most}秒・空欄＝標準 ${usual}秒）`}
      placeholder={String(usual)}
      value={time === null ? '' : String(clamp(Math.trunc(time), 1, most))}
      onChange={(text) => onChange(withTime(step, parseNumber(text)))}
    />
  );
}

interface ParamFieldProps extends SendGameParam {
  value: number | null;
  /** Null: as the game says. */
  onChange(value: number | null): unknown;
}

function ParamField({
  label,
  type,
  min = 0,
  max = STEP_MAX_REPEAT,
  step = 1,
  def,
  unit = '',
  value,
  onChange,
}: ParamFieldProps) {
  if (type === 'check') {
    return <TickBox label={label} on={Number(value) >= 1} onChange={(isOn) => onChange(isOn ? 1 : null)} />;
  }
  const usual = def === undefined ? '' : ` ${def}${unit}`;
  return (
    <TextField
      dense
      label={`${label}（${min}〜${max}${unit}・空欄＝標準${usual}）`}
      placeholder={String(def ?? '')}
      value={value === null ? '' : String(clamp(value, min, max))}
      onChange={(text) => onChange(parseNumber(text, { fractions: step < 1 }))}
    />
  );
}

/** What was set for the former pick says nothing of another one. */
export function withPick({ time, params, ...step }: Step, pick: string): Step {
  return { ...step, pick };
}

/** `null`: as long as the game says. */
export function withTime({ time, ...step }: Step, seconds: number | null): Step {
  return seconds === null ? step : { ...step, time: seconds };
}

/** `null`: as the game says. */
export function withParam({ params, ...step }: Step, key: string, value: number | null): Step {
  const { [key]: _former, ...others } = asRecord(params);
  const all = value === null ? others : { ...others, [key]: value };
  return Object.keys(all).length > 0 ? { ...step, params: all } : step;
}
