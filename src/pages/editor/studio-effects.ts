import { startEffects } from './effects/index.ts';

startEffects();
