import { useState } from 'preact/hooks';
import { StreamAddress } from '../frame/stream-address.tsx';
import { FrameBox } from '../ui/index.ts';
import { giftListAddress, giftListNews, smartBarAddress, smartBarNews } from './previews.ts';
import { SlotList } from './slot-list.tsx';

/** What the open set puts on stream, as it looks there. */
export function OverlayPanel() {
  return (
    <section class="overlays">
      <div class="overlays-main">
        <GiftList />
        <SmartBar />
      </div>
      <SlotList />
    </section>
  );
}

/** As wide as the stream. */
const WIDTH = 1920;
/** The gift list's two columns stand beside a picture of this size. */
const PORTRAIT = { width: 1080, height: 1920 };
const MOST_HEIGHT = 20_000;

function GiftList() {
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
        <StreamAddress folded />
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

function SmartBar() {
  const [height, setHeight] = useState(150);
  return (
    <section class="overlay">
      <header class="overlay-head">
        <h3>スマートバー</h3>
        <span class="overlay-size">{`${WIDTH}×${height}`}</span>
        <StreamAddress folded query="?view=smart-bar" />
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
    </section>
  );
}
