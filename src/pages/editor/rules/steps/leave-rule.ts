import { createContext } from 'preact';

/** For steps that are set up elsewhere: closes the window of their rule. False when the streamer stays in it. */
export const LeaveRule = createContext(async () => true);
