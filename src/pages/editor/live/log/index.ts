/** The log, as the streamer reads it. */
export { followLog, lines } from './lines.ts';
export { Log, LogButton, LogFold, LogHere } from './log.tsx';
