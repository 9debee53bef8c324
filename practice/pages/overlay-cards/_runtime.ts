import type { CardDefinition } from '../../../src/rules/overlay/card-definition.ts';
import { MODULES } from './definitions.ts';

/**
 * What the overlays' modules stand on. The editor loads it, too, in a frame that nobody sees, to ask what settings an
 * overlay has: so nothing here draws or connects.
 */
declare global {
  interface Window {
    OverlayRuntime?: {
      /** For a module: its kinds are there from now on. */
      register(module: string): void;
      definitionOf(kind: string): CardDefinition | undefined;
    };
    /** Whether the kit is there, which the modules named after it need. */
    OverlayKit?: true;
  }
}

const registered = new Map<string, CardDefinition>();

window.OverlayRuntime = {
  register(module) {
    if (module.startsWith('kit-') && !window.OverlayKit) throw new Error(`${module} needs the kit`);
    const { kinds, definition } = MODULES[module] ?? { kinds: [], definition: () => ({}) };
    for (const kind of kinds) registered.set(kind, definition());
  },
  definitionOf: (kind) => registered.get(kind),
};
