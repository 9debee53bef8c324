import { join } from 'node:path';
import type { Request, Response } from 'express';
import { chosenLanguage, deviceLanguage } from '../../src/server/editor/page-language.ts';
import { translated } from '../../src/server/lib/translated.ts';

const PROGRAM_DIR = join(import.meta.dirname, '..', '..');

/** The name of something new, in the language of the streamer who makes it. */
export function newName(request: Request, text: string, values?: Readonly<Record<string, unknown>>): string {
  const AUTH_UI_LANG = chosenLanguage(request) ?? deviceLanguage(request);
  return translated({ AUTH_UI_LANG, PROGRAM_DIR }, text, values);
}

/** The profiles with which a set begins. */
export const firstSlots = (request: Request) => [1, 2, 3, 4, 5].map((num) => newName(request, '枠{num}', { num }));

export function notFound(response: Response): void {
  response.status(404).json({ error: 'not found', message: '見つかりません' });
}

/** The site's own address, as the one who asks has it: what an answer links to begins with it. */
export function siteOf(request: Request): string {
  return `http://${request.get('host')}`;
}
