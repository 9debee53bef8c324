import { createPicker } from '../ui/index.ts';

export const imagePicker = createPicker<string, object>();

/** Lets the streamer choose one of the published pictures. Gives an address that can be saved; null when closed. */
export function chooseImage(): Promise<string | null> {
  return imagePicker.choose({});
}
