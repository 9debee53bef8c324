import { computed, effect } from '@preact/signals';
import type { ComponentType } from 'preact';
import { startGame, switchGame } from '../../devices/minecraft/index.ts';
import { isServerAway } from '../../frame/server-events.ts';
import { topTab } from '../../frame/tabs.ts';
import { tally } from '../../frame/tally.ts';
import {
  currentSetId,
  currentSetName,
  isSetShown,
  openSet,
  setInUse,
  setMarks,
  sets,
} from '../../sets/my-sets/index.ts';
import { Band, pcToast } from '../../ui/index.ts';
import { live, readStatus } from './live.ts';
import { isOnAir } from './live-state.ts';
import {
  type Circumstances,
  EFFECTS_FAIL,
  type StateBand as Fault,
  isLiveSetGone,
  nameInUse,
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
    if (missesGame.value && topTab.peek()?.name !== 'game') pcToast(EFFECTS_FAIL);
  });
}

/** Above whatever the page shows. An open set has it below its title. */
export function BandOnTop() {
  return isSetSeen.value ? null : <StateBand />;
}

export function StateBand() {
  if (!band.value) return null;
  const mend = isLiveSetGone(circumstances.value) ? playShownSet : openUsingSet;
  const onPress = band.value.kind === 'red' ? runLiveGame : mend;
  return <SetBand all={circumstances.value} band={band.value} onPress={onPress} />;
}

export interface SetBandProps {
  all: Circumstances;
  band: Fault;
  /** What the band's button does. */
  onPress(): unknown;
}

let SiteBand: ComponentType<SetBandProps> | undefined;

/** At the member site there is another way to put it right. */
export function registerBand(view: NonNullable<typeof SiteBand>): void {
  SiteBand = view;
}

/** The band above a set whose game or live is another one. */
export function SetBand(props: SetBandProps) {
  if (SiteBand) return <SiteBand {...props} />;
  const { button, ...said } = props.band;
  return <Band {...said} action={button === null ? undefined : { label: button, onPress: props.onPress }} />;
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

/** In place of the live's own set, which is gone. */
async function playShownSet() {
  const { openSet: id } = circumstances.value;
  // It is open already, and the live takes it only when it is opened.
  if (id !== null) await openSet(id, currentSetName.value);
  void readStatus();
}

async function openUsingSet() {
  const { setInUse: id } = circumstances.value;
  if (id !== null) await openSet(id, nameInUse(circumstances.value));
}
