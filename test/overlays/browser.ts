import { startOverlayPractice } from '../../practice/overlays.ts';
import { usePractice } from '../browser.ts';

export { connected, inPage } from '../browser.ts';

export const useOverlays = () => usePractice(startOverlayPractice);
