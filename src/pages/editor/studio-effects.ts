import { startEffects } from './overlay/effects/index.ts';

startEffects();
