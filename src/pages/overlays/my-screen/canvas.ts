import { MY_SCREEN_SIZE } from '../../../rules/overlay/my-screen.ts';
import type { MyScreenAspect } from '../../../rules/records.ts';
import { isRecord } from '../../../rules/values.ts';
import { fromBack } from './arrange.ts';
import { type AddressOf, type Part, partAddress, partLabel } from './kinds.ts';
import { createKept, make } from './make.ts';
import { heightOf, learnShape } from './shapes.ts';

/**
 * The streamer's arrangement in its own pixels, a frame for each part. A part's width holds, and it is as high as its page
 * says. That changes only the picture, never the layout.
 */
export interface Canvas {
  element: HTMLElement;
  draw(aspect: MyScreenAspect, parts: readonly Part[]): void;
  /** As large as it can be in so many pixels. */
  scaleInto(width: number, height: number): void;
  close(): void;
}

interface Options {
  addressOf?: AddressOf | undefined;
  /** A part's height has become known, or another one. */
  onMeasure?(kind: string): void;
}

export function createCanvas({ addressOf, onMeasure }: Options = {}): Canvas {
  const element = make('div', { className: 'msed-canvas' });
  Object.assign(element.style, { position: 'absolute', top: 0, left: 0, transformOrigin: '0 0' });
  const addresses = new Map<string, string>();
  const frames = createKept(element, (kind) => {
    const src = partAddress(kind, addressOf);
    addresses.set(kind, src);
    return make('iframe', { title: partLabel(kind), src, tabIndex: -1 });
  });
  let drawn: { aspect: MyScreenAspect; parts: readonly Part[] } = { aspect: '9:16', parts: [] };

  const canvas: Canvas = {
    element,
    draw(aspect, parts) {
      drawn = { aspect, parts };
      const { width, height } = MY_SCREEN_SIZE[aspect];
      Object.assign(element.style, { width: `${width}px`, height: `${height}px` });
      const sorted = fromBack(parts);
      const kept = frames.keep(sorted.map(({ kind }) => kind));
      sorted.forEach((part, index) => {
        const frame = kept[index] as HTMLIFrameElement;
        Object.assign(frame.style, {
          position: 'absolute',
          left: `${part.x}%`,
          top: `${part.y}%`,
          width: `${part.w}%`,
          height: `${heightOf(part, aspect) ?? part.h}%`,
          zIndex: String(index),
          border: '0',
          // A page in dark colours gives a transparent frame a ground.
          colorScheme: 'normal',
          opacity: part.hidden ? '0.25' : '',
        });
        const address = partAddress(part.kind, addressOf);
        if (addresses.get(part.kind) === address) return;
        addresses.set(part.kind, address);
        // Another `src` would be a step in the window's history.
        frame.contentWindow?.location.replace(address);
      });
    },
    scaleInto(width, height) {
      const size = MY_SCREEN_SIZE[drawn.aspect];
      element.style.transform = `scale(${Math.min(width / size.width, height / size.height)})`;
    },
    close() {
      window.removeEventListener('message', measure);
      element.remove();
    },
  };

  function measure({ source, origin, data }: MessageEvent) {
    if (origin !== location.origin || !isRecord(data) || data.type !== 'plumivo-natural-size') return;
    const [kind] = [...frames.elements].find(([, frame]) => frame.contentWindow === source) ?? [];
    const { w, h } = data;
    const isSize = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;
    if (!kind || !isSize(w) || !isSize(h)) return;
    learnShape(kind, w, h);
    canvas.draw(drawn.aspect, drawn.parts);
    onMeasure?.(kind);
  }
  window.addEventListener('message', measure);
  return canvas;
}
