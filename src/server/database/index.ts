import type { Accounts } from './accounts.ts';
import type { Settings } from './settings.ts';

/**
 * The streamer's data: one SQLite file, one connection, every operation synchronous. A group of tables has a
 * file of its own; together they are this one face.
 */
export interface Database extends Settings, Accounts {}
