import type { ViewerReview } from '../../../../rules/viewer-records.ts';
import { ask } from '../../saving/request.ts';
import { createSource } from '../source.ts';

/** How the audience is doing, whatever the period. */
export const review = createSource<ViewerReview>(() => ask<ViewerReview>('GET', '/api/web/viewers/review'));
