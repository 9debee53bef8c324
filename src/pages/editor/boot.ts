import type { BootSettings } from '../../rules/editor/page.ts';

/** The page's boot settings. Nobody else reads them. */
export const boot = globalThis as unknown as Readonly<BootSettings>;
