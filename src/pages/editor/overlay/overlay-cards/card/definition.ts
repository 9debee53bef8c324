import type { CardDefinition, CardField } from '../../../../../rules/overlay/card-definition.ts';
import type { OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { siteScript } from '../../../boot.ts';

/** What the overlays' modules register with when they load. */
interface SiteModules {
  OverlayRuntime?: { definitionOf(kind: string): CardDefinition | undefined };
}

/**
 * The overlay's module says itself what settings it has. It is made for a page of its own, so it gets one, which nobody
 * sees and which goes when it has answered. Null when there is no answer.
 */
export function readDefinition({ id, file = id }: OverlayKind): Promise<CardDefinition | null> {
  // Modules make the choice of themes from the shared list, and those of the kit are described with its parts.
  const scripts = ['_runtime', 'theme-core', ...(id.startsWith('kit-') ? ['_kit'] : []), file];
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.srcdoc = scripts.map((name) => `<script src="${siteScript(`overlays/${name}.js`)}"></script>`).join('');
  return new Promise((resolve) => {
    frame.onload = () => {
      resolve(definitionIn(frame.contentWindow as SiteModules | null, id));
      frame.remove();
    };
    document.body.append(frame);
  });
}

function definitionIn(modules: SiteModules | null, kind: string): CardDefinition | null {
  try {
    const found = modules?.OverlayRuntime?.definitionOf(kind);
    if (!found) return null;
    const { settings, tests } = found;
    return {
      settings: Array.isArray(settings) ? Array.from(settings, ownField) : [],
      tests: Array.isArray(tests) ? JSON.parse(JSON.stringify(tests)) : [],
    };
  } catch (error) {
    console.warn(`[overlay] ${kind}`, error);
    return null;
  }
}

/**
 * One list or record made by that page would keep all of it in memory. Only functions can't be copied: they go on working
 * when their page is gone.
 */
function ownField(field: CardField): CardField {
  const functions = Object.entries(field).filter(([, value]) => typeof value === 'function');
  return { ...JSON.parse(JSON.stringify(field)), ...Object.fromEntries(functions) };
}
