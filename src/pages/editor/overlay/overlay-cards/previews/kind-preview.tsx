import type { ComponentChildren } from 'preact';
import { previewAddress } from '../../../frame/place.ts';
import { streamAddress } from '../../../frame/stream-address.tsx';
import { FrameBox } from '../../../ui/index.ts';
import { NearBox } from './near-box.tsx';

interface KindPreviewProps {
  id: string;
  width: number;
  height: number;
  /** What stands there while the page of it can't be had. */
  children: ComponentChildren;
}

/** A kind of overlay as it looks, with sample viewers. */
export function KindPreview({ id, width, height, children }: KindPreviewProps) {
  return (
    <NearBox width={width} height={height}>
      {streamAddress() ? (
        <FrameBox title="プレビュー" src={previewAddress(`?view=${id}&preview=1`)} width={width} height={height} />
      ) : (
        children
      )}
    </NearBox>
  );
}
