import { ask } from '../../../saving/request.ts';
import { REVIEW } from '../shapes.ts';
import { createSource, inShape, NO_QUESTION } from '../source.ts';

/** How the audience is doing, whatever the period. */
export const review = createSource(NO_QUESTION, async () =>
  inShape(await ask('GET', '/api/web/viewers/review'), REVIEW),
);
