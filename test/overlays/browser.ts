import { startOverlayPractice } from '../../practice/overlays.ts';
import { usePractice } from '../browser.ts';

export { inPage } from '../browser.ts';

export const useOverlays = () => usePractice(startOverlayPractice);
