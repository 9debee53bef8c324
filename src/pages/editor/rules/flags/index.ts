/** The streamer's categories of rules, one list for all sets. */
export { flagOf, flags, loadFlags } from './flag-list.ts';
export { FlagMenu } from './flag-menu.tsx';
export { FlagsWindow, openFlagModal } from './flags-window.tsx';
