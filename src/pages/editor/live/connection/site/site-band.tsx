import { Band, Button } from '../../../ui/index.ts';
import type { SetBandProps } from '../fitting.tsx';
import { type Circumstances, isLiveSetGone, nameInUse, type StateBand } from '../state-band.ts';
import { switchLiveSetTo } from './live-set.ts';

/** What doesn't fit together in a live, and what can be done about it at the member site. */
interface SiteBand extends Omit<StateBand, 'button'> {
  /** The live can be turned to the open set. */
  canSwitch: boolean;
  /** The way to the live's own set. Null when it is gone. */
  button: string | null;
}

export function siteBand(all: Circumstances, band: StateBand): SiteBand {
  const { status, openSet } = all;
  // A red band is about a game that doesn't run, and the member site can't start one.
  if (band.kind === 'red' || !status || status.state === 'disconnected') {
    return { ...band, canSwitch: false, button: null };
  }
  const canSwitch = Boolean(openSet && status.liveSetId && status.liveSetSwitchable);
  if (isLiveSetGone(all)) {
    const text = canSwitch ? band.text : 'このセットのギフトの演出は出ません';
    return { ...band, text, canSwitch, button: null };
  }
  if (!canSwitch) return { ...band, canSwitch };
  const text = `配信で使われているのは「${nameInUse(all)}」です（このセットのギフトの演出は出ません）`;
  return { ...band, text, canSwitch };
}

export function SiteBand({ all, band, onPress }: SetBandProps) {
  const { canSwitch, button, ...said } = siteBand(all, band);
  const { openSet } = all;
  const change = { label: '配信をこのセットに切り替える', onPress: () => openSet !== null && switchLiveSetTo(openSet) };
  const open = button === null ? undefined : { label: button, onPress };
  return (
    <Band {...said} action={canSwitch ? change : open}>
      {canSwitch && open && (
        <Button kind="quiet" onPress={open.onPress}>
          {open.label}
        </Button>
      )}
    </Band>
  );
}
