/**
 * Leads host names to ports of this machine, so that the unchanged program finds the stand-ins where it looks for
 * TikTok and the others. A process that starts with `environmentFor` does it from its first moment; a test can call
 * `leadHosts` for itself. The stand-ins speak without TLS: whoever asks for it gets a plain connection.
 */
import './launcher.ts'; // What this process starts may be one.
import { syncBuiltinESMExports } from 'node:module';
import net from 'node:net';
import tls from 'node:tls';

/** Host name to port. */
export type LedHosts = Readonly<Record<string, number>>;

export function environmentFor(hosts: LedHosts): NodeJS.ProcessEnv {
  const { NODE_OPTIONS = '' } = process.env;
  return { PRACTICE_HOSTS: JSON.stringify(hosts), NODE_OPTIONS: `${NODE_OPTIONS} --import=${import.meta.url}`.trim() };
}

const led = new Map<string, number>();

export function leadHosts(hosts: LedHosts): void {
  for (const [host, port] of Object.entries(hosts)) led.set(host, port);
}

let backAt = 0;

/** For so long no name is found, as behind a router that is being restarted. Only games can still be reached. */
export function loseInternet(forMs: number): void {
  backAt = Date.now() + forMs;
}

const nobody: net.LookupFunction = (host, _options, found) =>
  found(Object.assign(new Error(`getaddrinfo ENOTFOUND ${host}`), { code: 'ENOTFOUND' }), '');

type Target = net.TcpNetConnectOpts & { servername?: string };

function placeOf(target: Target | number | string): number | undefined {
  return typeof target === 'object' ? led.get(target.host ?? target.servername ?? '') : undefined;
}

const connect = net.connect;
const connectLed = ((target: Target, ...rest: []) => {
  // All stand-ins but the games have this address. Without TLS nobody is to look for the others: anybody could answer.
  const isLost = placeOf(target) !== undefined || (Date.now() < backAt && target.host === '127.0.0.1');
  return connect(isLost ? { ...target, host: 'nobody.invalid', lookup: nobody } : target, ...rest);
}) as typeof net.connect;
net.connect = connectLed;
net.createConnection = connectLed;

const connectTls = tls.connect;
tls.connect = ((target: Target, ...rest: []) => {
  const port = placeOf(target);
  if (port === undefined) return connectTls(target, ...rest);
  const socket = connectLed({ ...target, host: '127.0.0.1', port }, ...rest);
  return socket.once('connect', () => socket.emit('secureConnect'));
}) as typeof tls.connect;
syncBuiltinESMExports();

if (process.env.PRACTICE_HOSTS) leadHosts(JSON.parse(process.env.PRACTICE_HOSTS));
