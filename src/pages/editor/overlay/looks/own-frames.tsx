import { useState } from 'preact/hooks';
import { FrameBox } from '../../ui/index.ts';
import { giftListAddress, giftListNews, smartBarAddress, smartBarNews } from './previews.ts';

/** What the open set puts on stream, as high as it draws itself. */

/** As wide as the stream. */
const WIDTH = 1920;
/** The gift list's two columns stand beside a picture of this size. */
const PORTRAIT = { width: 1080, height: 1920 };
const MOST_HEIGHT = 20_000;

interface FrameSource {
  src?: string;
  news?: readonly (object | null)[];
}

/** Another page than the editor's says itself what is in the frame. */
export function useGiftListFrame({ src = giftListAddress.value, news = giftListNews.value }: FrameSource = {}) {
  const [{ width, height }, setSize] = useState({ width: WIDTH, height: 258 });
  const [page, setPage] = useState('(1/1)');
  const follow = (message: Readonly<Record<string, unknown>>) => {
    if (message.type === 'plumivo-overlay-page') setPage(`(${message.current}/${message.total})`);
    if (message.type !== 'plumivo-natural-size') return;
    const [w, h] = [Number(message.w), Number(message.h)];
    const isPortrait = w === PORTRAIT.width && h === PORTRAIT.height;
    setSize(isPortrait ? PORTRAIT : { width: WIDTH, height: Math.min(MOST_HEIGHT, Math.round((h * WIDTH) / w)) });
  };
  const frame = <FrameBox title="ギフト一覧" src={src} width={width} height={height} news={news} onMessage={follow} />;
  return { width, height, page, frame };
}

export function useSmartBarFrame({ src = smartBarAddress.value, news = smartBarNews.value }: FrameSource = {}) {
  const [height, setHeight] = useState(150);
  const frame = (
    <FrameBox
      title="スマートバー"
      src={src}
      width={WIDTH}
      height={height}
      news={news}
      onMessage={({ type, h }) => {
        if (type === 'plumivo-natural-size') setHeight(Number(h));
      }}
    />
  );
  return { width: WIDTH, height, frame };
}
