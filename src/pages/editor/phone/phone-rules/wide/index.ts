/** A game's settings where there is room for all of them: on a phone held sideways, and on a tablet. */
export { WideSettings } from './wide-settings.tsx';
