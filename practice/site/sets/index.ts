import type { Site } from '../../site.ts';
import { mountFlags } from './flags.ts';
import { mountNewSets } from './new-sets.ts';
import { mountRealProjects } from './real-projects.ts';
import { mountRoulettes } from './roulettes.ts';
import { mountRules } from './rules.ts';
import { mountSetList } from './set-list.ts';
import { mountShareCodes } from './share-codes.ts';
import { mountTemplates } from './templates.ts';

/** The streamer's sets with all that is in them, and the ways to a new one. */
export function mountSets({ app, realtime, data }: Site): void {
  mountSetList(app, realtime, data);
  mountRules(app, data);
  mountFlags(app, data);
  mountRoulettes(app, data);

  mountTemplates(app);
  mountShareCodes(app, data);
  mountNewSets(app, data);
  mountRealProjects(app, data);
}
