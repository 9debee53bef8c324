import { Fragment } from 'preact';
import { piecesOf } from './line-breaks.ts';
import { JA_VIEWER } from './words.ts';

/** One of the page's own names, where it is narrow. In other languages it is one text, or it would never be translated. */
export function JapaneseName({ text }: { text: string }) {
  if (!JA_VIEWER()) return text;
  return (
    <span class="japanese-name">
      {piecesOf(text).map((piece, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other.
        <Fragment key={index}>
          {index > 0 && <wbr />}
          {piece}
        </Fragment>
      ))}
    </span>
  );
}
