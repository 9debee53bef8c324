import { computed, effect } from '@preact/signals';
import { startGame, switchGame } from '../../devices/minecraft/index.ts';
import { place } from '../../frame/place.ts';
import { isServerAway } from '../../frame/server-events.ts';
import { topTab } from '../../frame/tabs.ts';
import { tally } from '../../frame/tally.ts';
import { currentSetId, isSetShown, openSet, setInUse, setMarks, sets } from '../../sets/my-sets/index.ts';
import { Band, Button, pcToast } from '../../ui/index.ts';
import { live, readStatus } from './live.ts';
import { switchLiveSetTo } from './live-set.ts';
import { isOnAir } from './live-state.ts';
import {
  type Circumstances,
  type StateBand as Fault,
  GAME_MISSED,
  nameInUse,
  offerOf,
  stateBand,
} from './state-band.ts';

/** Whether the live, the open set and the running game fit together, and what puts it right. */

const isSetSeen = computed(() => isSetShown.value && topTab.value?.name === 'game');

const circumstances = computed(() => ({
  status: live.value.status,
  sets: sets.value ?? [],
  openSet: isSetSeen.value ? currentSetId.value : null,
  setInUse: setInUse.value,
}));
const band = computed(() => stateBand(circumstances.value));
const missesGame = computed(() => {
  const { status } = live.value;
  return status !== null && status.state !== 'disconnected' && status.missedGame !== undefined;
});

/** Whose numbers are corrected, for who looks at another set than the live's. */
export function whoseNumbers(): string | undefined {
  const { status, openSet, setInUse: used } = circumstances.value;
  if (status?.state === 'disconnected' || openSet === null || used === null || openSet === used) return undefined;
  const name = nameInUse(circumstances.value);
  return `配信で使われているのは「${name}」です（数字を直すボタンは「${name}」に効きます）`;
}

/** Keeps the cards' marks and the line along the window's edge. */
export function showWhatFits(): void {
  effect(() => {
    const { status } = live.value;
    const told = (status && status.state !== 'disconnected' && Number(status.liveSetId)) || null;
    const isSupposed = told === null && (status?.state === 'connected' || status?.state === 'returning');
    const connected = isSupposed ? (sets.value?.find(({ active }) => active)?.id ?? null) : told;
    const marks = setMarks.peek();
    if (marks.connected !== connected || marks.isSupposed !== isSupposed) {
      setMarks.value = { ...marks, connected, isSupposed };
    }
  });
  effect(() => {
    const isBroken = band.value?.kind === 'red' || isServerAway.value;
    tally.value = isBroken ? 'broken' : isOnAir(live.value) ? 'live' : 'off';
  });
  effect(() => {
    if (missesGame.value && topTab.peek()?.name !== 'game') pcToast(GAME_MISSED);
  });
}

/** Above whatever the page shows. An open set has it below its title. */
export function BandOnTop() {
  return isSetSeen.value ? null : <StateBand />;
}

export function StateBand() {
  if (!band.value) return null;
  const onPress = band.value.kind === 'red' ? runLiveGame : openUsingSet;
  return <SetBand all={circumstances.value} band={band.value} onPress={onPress} />;
}

export interface SetBandProps {
  all: Circumstances;
  band: Fault;
  /** What the band's button does. */
  onPress(): unknown;
}

/** The band above a set whose game or live is another one. */
export function SetBand({ all, band, onPress }: SetBandProps) {
  const { canSwitch, button, ...said } = offerOf(all, band, place.inProgram);
  const { openSet } = all;
  const change = { label: '配信をこのセットに切り替える', onPress: () => openSet !== null && switchLiveSetTo(openSet) };
  const other = button === null ? undefined : { label: button, onPress };
  return (
    <Band {...said} action={canSwitch ? change : other}>
      {canSwitch && other && (
        <Button kind="quiet" onPress={other.onPress}>
          {other.label}
        </Button>
      )}
    </Band>
  );
}

/** Starts the live set's game, in place of the one that runs. The band stays until the server finds that they fit. */
async function runLiveGame() {
  const { status } = live.value;
  if (!status || status.state === 'disconnected') return;
  const { gameMismatch, missedGame } = status;
  if (gameMismatch) await switchGame(gameMismatch.actionSetId);
  else if (missedGame) await startGame(missedGame.setId);
  // The next press doesn't wait for it.
  void readStatus();
}

async function openUsingSet() {
  const { setInUse: id } = circumstances.value;
  if (id !== null) await openSet(id, nameInUse(circumstances.value));
}
