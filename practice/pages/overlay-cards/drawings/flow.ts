/*
 * Puts one element on the stage for each event that passes the card's filters and takes it away
 * when its animation ends. The look method only sets style properties and keeps the values that
 * take reads for the next event.
 */
import type { CardValues } from '../../../../src/rules/overlay/card-definition.ts';
import { type CreateDrawing, make, makePicture } from '../stage.ts';

const LANES = 8;

/** Words that pass by, or somebody who looks out and says them. */
export const flow: CreateDrawing = (stage, kind) => {
  const isFlow = kind === 'comment-flow';
  let values: CardValues = {};
  let lane = 0;
  return {
    look(news) {
      values = news;
      stage.style.setProperty('--letters', `${values.size}px`);
      stage.style.setProperty('--size', String(values.size));
      stage.style.setProperty('--seconds', `${values.seconds}s`);
      stage.style.setProperty('--text-colour', String(values.textColor ?? '#fff'));
    },
    take(event) {
      // Events without words get an empty text, which no banned word can match.
      const text = event.is === 'comment' ? event.text : '';
      const words = String(values.ngWords ?? '').split(/[\s,、]+/);
      if (words.some((word) => word && text.includes(word))) return;
      if (isFlow && !text) return;
      if (!isFlow && values.by !== 'all' && values.by !== event.is) return;

      const shown = make(
        stage,
        isFlow ? 'passes' : 'looks-out',
        isFlow && values.names ? `${event.who}: ${text}` : text,
      );
      if (!isFlow && event.is === 'gift') makePicture(shown, 'face', event.picture);
      // Steps of 3 over 8 lanes visit 3, 6, 1, 4, 7, 2, 5, 0 before repeating, so neighbours in
      // time are apart. Lane 3 stands at 37.5%.
      lane = (lane + 3) % LANES;
      shown.style.setProperty('--lane', `${(lane * 100) / LANES}%`);
      const colours = (values.wordColors ?? []) as { word: string; color: string }[];
      shown.style.color = colours.find(({ word }) => word && text.includes(word))?.color ?? '';
      shown.addEventListener('animationend', () => shown.remove());
    },
    clear: () => stage.replaceChildren(),
  };
};
