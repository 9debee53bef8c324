import { boot } from '../../boot.ts';
import { streamAddress } from '../../frame/stream-address.tsx';

/** Where the phone's camera is streamed with overlays over it. Empty for whoever hasn't got that. */
export const cameraNames = {
  __qvrCamUrl: () => (boot.STUDIO_ALT_STAGE ? streamAddress('?view=cam') : ''),
};
