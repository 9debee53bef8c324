import type { RefObject } from 'preact';

interface FrameBoxProps {
  /** What it shows. */
  title: string;
  /** A new address loads the page anew: what changes often reaches it by message. */
  src: string;
  /** What the page takes itself to have, in pixels. It is shown as wide as the box is. */
  width: number;
  height: number;
  frame?: RefObject<HTMLIFrameElement | null> | null;
}

/** A page as the streaming software shows it, above a ground that shows what is transparent. */
export function FrameBox({ title, src, width, height, frame = null }: FrameBoxProps) {
  return (
    <div
      class="frame-box"
      style={{ '--width': `${width}px`, '--height': `${height}px`, aspectRatio: `${width} / ${height}` }}
    >
      <iframe ref={frame} title={title} src={src} tabIndex={-1} />
    </div>
  );
}
