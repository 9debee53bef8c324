import { Readable } from 'node:stream';
import type { Request } from 'express';
import { askWeb } from '../../common/ask-web.ts';

interface Upload {
  headers: Record<string, string>;
  timeLimitMs: number;
}

/** Sends a file that the page sends on to another server, as it comes in. Gives the answer's text, and fails as `askWeb` does. */
export async function passUpload(request: Request, address: string, { headers, timeLimitMs }: Upload): Promise<string> {
  const { 'content-length': size } = request.headers;
  try {
    return await askWeb(address, {
      method: request.method,
      headers: { ...headers, ...(size && { 'content-length': size }) },
      body: Readable.toWeb(request),
      duplex: 'half',
      timeLimitMs,
    });
  } finally {
    // Who refuses a file hasn't read it to its end. What is left of it would hold up the page's next request.
    request.removeAllListeners('data').resume();
  }
}
