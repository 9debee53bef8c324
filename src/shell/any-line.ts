import net from 'node:net';
import tls from 'node:tls';

/**
 * How a process reaches the web on any line. A virus scanner or a company's proxy that opens TLS has its certificate in the
 * system's store alone. And Node gives each of a host's addresses a quarter of a second, which on a slow line is too short
 * for all of them.
 */
const ADDRESS_LIMIT_MS = 1000;

/** For a Node that is to be started. */
export const ANY_LINE = ['--use-system-ca', `--network-family-autoselection-attempt-timeout=${ADDRESS_LIMIT_MS}`];

/** For the one that runs. It stands still while it reads the store. */
export function reachOnAnyLine(): void {
  net.setDefaultAutoSelectFamilyAttemptTimeout(ADDRESS_LIMIT_MS);
  try {
    tls.setDefaultCACertificates([...tls.getCACertificates('default'), ...tls.getCACertificates('system')]);
  } catch (error) {
    // Most lines need nothing of it.
    console.error('[shell] the system’s certificates can’t be used:', error);
  }
}
