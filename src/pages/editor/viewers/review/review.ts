import type { ViewerReview } from '../../../../rules/viewer-records.ts';
import { ask } from '../../saving/request.ts';
import { createSource, NO_QUESTION } from '../source.ts';

/** How the audience is doing, whatever the period. */
export const review = createSource(NO_QUESTION, () => ask<ViewerReview>('GET', '/api/web/viewers/review'));
