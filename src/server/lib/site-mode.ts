import type { Services } from '../services.ts';

/**
 * Whether the member site answers the editor. The streamer can turn that off: then the program answers from what it has,
 * and the page knows sets by their ids here in place of the site's.
 */
export function isSiteMode({ config, db }: Pick<Services, 'config' | 'db'>): boolean {
  return config.AUTH_TOKEN !== '' && db.getSetting('newmode_disabled') !== '1';
}
