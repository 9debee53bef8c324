import type { Request, Response } from 'express';

export function notFound(response: Response): void {
  response.status(404).json({ error: 'not found', message: '見つかりません' });
}

/** The site's own address, as the one who asks has it: what an answer links to begins with it. */
export function siteOf(request: Request): string {
  return `http://${request.get('host')}`;
}
