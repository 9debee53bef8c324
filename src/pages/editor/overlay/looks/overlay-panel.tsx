import { useSignalEffect } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { resolveSmartbarItems } from '../../../overlays/smart-bar/metrics.ts';
import { HowToPaste, StreamAddress } from '../../frame/stream-address.tsx';
import { CounterCard } from '../../live/counters/index.ts';
import { closeGameSettings, GameScreens, onlyGame, openedGame } from '../../sets/browser-games/index.ts';
import { Button, useHeightAs, useRowFocus } from '../../ui/index.ts';
import { barNeighbour, isNeighbourOpen } from './bar-neighbour.ts';
import { FoldBar } from './fold-bar.tsx';
import type { FormOf } from './form/look-columns.tsx';
import { SettingsForm } from './form/settings-form.tsx';
import { MetricStrip } from './metrics.tsx';
import { useGiftListFrame, useSmartBarFrame } from './own-frames.tsx';
import { overlaySettings } from './settings.ts';
import { SlotList } from './slot-list.tsx';
import { slots } from './slots.ts';

/** What the open set puts on stream, as it looks there. */
export function OverlayPanel() {
  /** Whose settings stand in place of the slots. */
  const [form, setForm] = useState<FormOf | 'neighbour' | null>(null);
  const neighbour = barNeighbour.value;
  const hasForm = form !== null && slots.value?.slots.length !== 0;
  const settings = overlaySettings.value;
  // A form that is closed goes with its button.
  const panel = useRowFocus<HTMLElement>();
  useEffect(() => {
    if (form) {
      closeGameSettings();
      panel.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    }
    isNeighbourOpen.value = form === 'neighbour';
    return () => {
      isNeighbourOpen.value = false;
    };
  }, [form, panel]);
  // One thing is set up at a time.
  useSignalEffect(() => {
    if (openedGame.value) setForm(null);
  });
  useEffect(() => closeGameSettings, []);

  const game = onlyGame.value;
  const [isUnfolded, setUnfolded] = useState(false);
  const isFolded = game !== null && !isUnfolded;
  const toggle = () => {
    setUnfolded(!isUnfolded);
    setForm(null);
  };
  return (
    <section ref={panel} class={`overlays ${hasForm ? `overlays-${form}` : ''}`}>
      {game && <FoldBar game={game} isOpen={isUnfolded} onToggle={toggle} />}
      <GameScreens key="games" />
      <div key="main" class="overlays-main" hidden={isFolded}>
        <GiftList onSettings={() => setForm('gift-list')} />
        <Bars onSettings={() => setForm('smart-bar')}>
          {neighbour && <neighbour.Box onSettings={() => setForm('neighbour')} />}
        </Bars>
      </div>
      {hasForm && form === 'neighbour' && neighbour && <neighbour.Form onClose={() => setForm(null)} />}
      {hasForm && form !== 'neighbour' && <SettingsForm key={form} of={form} onClose={() => setForm(null)} />}
      {!hasForm && (
        <div class="overlays-side" hidden={isFolded}>
          <SlotList />
          <CounterCard hasWin={!settings || resolveSmartbarItems(settings).includes('win')} />
        </div>
      )}
    </section>
  );
}

interface OverlayProps {
  onSettings(): unknown;
}

/** `query`: which overlay it is to the streaming software. */
function Buttons({ query, onSettings }: OverlayProps & { query?: string }) {
  return (
    <div class="overlay-buttons">
      <StreamAddress folded {...(query && { query })} />
      <Button kind="quiet" icon="gear" onPress={onSettings}>
        設定
      </Button>
    </div>
  );
}

function GiftList({ onSettings }: OverlayProps) {
  const { width, height, page, frame } = useGiftListFrame();
  const box = useHeightAs<HTMLElement>('--gift-list-height');
  return (
    <section ref={box} class={`overlay ${width < height ? 'overlay-portrait' : ''}`}>
      <header class="overlay-head">
        <h3>ギフト一覧</h3>
        <span class="overlay-size">{`${width}×${height}`}</span>
        <span class="overlay-size">{page}</span>
        <HowToPaste />
        <Buttons onSettings={onSettings} />
      </header>
      {frame}
    </section>
  );
}

/** The smart bar with its neighbour, which is as high. */
function Bars({ onSettings, children }: OverlayProps & { children: ComponentChildren }) {
  const { width, height, frame } = useSmartBarFrame();
  const box = useHeightAs<HTMLDivElement>('--bars-height');
  return (
    <div ref={box} class="overlays-bars" style={{ '--bar-ratio': width / height }}>
      <section class="overlay">
        <header class="overlay-head">
          <h3>スマートバー</h3>
          <span class="overlay-size">{`${width}×${height}`}</span>
          <Buttons query="?view=smart-bar" onSettings={onSettings} />
        </header>
        {frame}
        {overlaySettings.value && <MetricStrip settings={overlaySettings.value} />}
      </section>
      {children}
    </div>
  );
}
