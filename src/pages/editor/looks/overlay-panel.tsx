import { useEffect, useRef, useState } from 'preact/hooks';
import { resolveSmartbarItems } from '../../overlays/smart-bar/metrics.ts';
import { CounterCard } from '../counters/index.ts';
import { StreamAddress } from '../frame/stream-address.tsx';
import { Button, FrameBox } from '../ui/index.ts';
import { barNeighbour, isNeighbourOpen } from './bar-neighbour.ts';
import { type FormOf, SettingsForm } from './form/settings-form.tsx';
import { MetricStrip } from './metrics.tsx';
import { giftListAddress, giftListNews, smartBarAddress, smartBarNews } from './previews.ts';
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
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    if (form) panel.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    isNeighbourOpen.value = form === 'neighbour';
    return () => {
      isNeighbourOpen.value = false;
    };
  }, [form]);
  return (
    <section ref={panel} class={`overlays ${hasForm ? `overlays-${form}` : ''}`}>
      <div class="overlays-main">
        <GiftList onSettings={() => setForm('gift-list')} />
        <div class="overlays-bars">
          <SmartBar onSettings={() => setForm('smart-bar')} />
          {neighbour && <neighbour.Box onSettings={() => setForm('neighbour')} />}
        </div>
      </div>
      {hasForm && form === 'neighbour' && neighbour && <neighbour.Form onClose={() => setForm(null)} />}
      {hasForm && form !== 'neighbour' && <SettingsForm key={form} of={form} onClose={() => setForm(null)} />}
      {!hasForm && (
        <div class="overlays-side">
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

/** As wide as the stream. */
const WIDTH = 1920;
/** The gift list's two columns stand beside a picture of this size. */
const PORTRAIT = { width: 1080, height: 1920 };
const MOST_HEIGHT = 20_000;

function GiftList({ onSettings }: OverlayProps) {
  const [{ width, height }, setSize] = useState({ width: WIDTH, height: 258 });
  const [page, setPage] = useState('(1/1)');
  const follow = (message: Readonly<Record<string, unknown>>) => {
    if (message.type === 'plumivo-overlay-page') setPage(`(${message.current}/${message.total})`);
    if (message.type !== 'plumivo-natural-size') return;
    const [w, h] = [Number(message.w), Number(message.h)];
    const isPortrait = w === PORTRAIT.width && h === PORTRAIT.height;
    setSize(isPortrait ? PORTRAIT : { width: WIDTH, height: Math.min(MOST_HEIGHT, Math.round((h * WIDTH) / w)) });
  };
  return (
    <section class={`overlay ${width < height ? 'overlay-portrait' : ''}`}>
      <header class="overlay-head">
        <h3>ギフト一覧</h3>
        <span class="overlay-size">{`${width}×${height}`}</span>
        <span class="overlay-size">{page}</span>
        <Buttons onSettings={onSettings} />
      </header>
      <FrameBox
        title="ギフト一覧"
        src={giftListAddress.value}
        width={width}
        height={height}
        news={giftListNews.value}
        onMessage={follow}
      />
    </section>
  );
}

function SmartBar({ onSettings }: OverlayProps) {
  const [height, setHeight] = useState(150);
  return (
    <section class="overlay">
      <header class="overlay-head">
        <h3>スマートバー</h3>
        <span class="overlay-size">{`${WIDTH}×${height}`}</span>
        <Buttons query="?view=smart-bar" onSettings={onSettings} />
      </header>
      <FrameBox
        title="スマートバー"
        src={smartBarAddress.value}
        width={WIDTH}
        height={height}
        news={smartBarNews.value}
        onMessage={({ type, h }) => {
          if (type === 'plumivo-natural-size') setHeight(Number(h));
        }}
      />
      {overlaySettings.value && <MetricStrip settings={overlaySettings.value} />}
    </section>
  );
}
