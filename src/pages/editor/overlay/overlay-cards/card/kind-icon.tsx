import type { OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { EmojiText } from '../../../ui/index.ts';

const SHADES = ['#8b5cf6', '#c4b5fd', '#6d28d9', '#a78bfa', '#7c3aed', '#ddd6fe', '#5b21b6', '#a78bfa', '#8b5cf6'];

/** As large as the text around it. */
export function KindIcon({ id, icon }: Pick<OverlayKind, 'id' | 'icon'>) {
  if (icon) return <EmojiText text={icon} />;
  return (
    <svg class="icon" viewBox="0 0 24 24" aria-hidden="true">
      {id === 'mosaic' &&
        SHADES.map((shade, place) => (
          <rect
            // biome-ignore lint/suspicious/noArrayIndexKey: a drawing.
            key={place}
            x={2 + (place % 3) * 7}
            y={2 + Math.floor(place / 3) * 7}
            width="6"
            height="6"
            fill={shade}
          />
        ))}
      {id !== 'mosaic' && (
        <path
          d="M12 2l8 3v6c0 5 -3.4 9 -8 11c-4.6 -2 -8 -6 -8 -11v-6z"
          fill={id === 'captcha' ? '#3b82f6' : '#8b5cf6'}
        />
      )}
      {id === 'captcha' && <path d="M8 12l3 3l5 -6" fill="none" stroke="#fff" stroke-width="2" />}
      {id === 'captcha-icon' && (
        <path d="M12 6.5a2.5 2.5 0 1 1 0 5a2.5 2.5 0 0 1 0 -5M7.5 17a4.5 4 0 0 1 9 0z" fill="#fff" />
      )}
    </svg>
  );
}
