/** For pages that need it late, or not at all: what knows gifts only by name stays small. */
export { GiftWindow } from './gift-window.tsx';
