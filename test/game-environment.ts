import { practiceJava } from '../practice/minecraft/java.ts';
import { environmentFor, type LedHosts } from '../practice/preload.ts';
import { ownAddress } from '../practice/rcon.ts';

/** For a program that runs the sets' game servers: they come from these hosts, and start as practice games. */
export function gameEnvironment(hosts: LedHosts): NodeJS.ProcessEnv {
  return { ...environmentFor(hosts), JRE_PATH: practiceJava(), RCON_HOST: ownAddress() };
}
