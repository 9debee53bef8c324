import type { Request, Response } from 'express';
import { errorText } from '../../common/error-text.ts';
import { chooseLanguage } from '../../rules/languages.ts';
import { askSite } from '../lib/ask-site.ts';
import { guard } from '../lib/guard.ts';
import type { Services } from '../services.ts';

/** The language of the streamer's page. What was chosen there, the page keeps in a cookie. */
export interface PageLanguage {
  /** Lets the texts in the game, the program's dialogs and the member site follow the page. */
  follow(request: Request, response: Response): void;
}

export const LANGUAGE_COOKIE = 'qvr_lang';
const YEAR_MS = 365 * 24 * 60 * 60 * 1000;

export function createPageLanguage(services: Pick<Services, 'config' | 'log' | 'mcPool'>): PageLanguage {
  let isFirst = true;
  return {
    follow(request, response) {
      // A program that only looks whether the server is there has no language.
      if (!request.get('user-agent')) return;
      const { config, log } = services;
      const wasFirst = isFirst;
      isFirst = false;
      if (wasFirst && /^[a-z]{2}$/.test(config.AUTH_UI_LANG)) {
        // Chosen on the member site since the program ran last.
        response.cookie(LANGUAGE_COOKIE, config.AUTH_UI_LANG, { maxAge: YEAR_MS, sameSite: 'lax' });
        return;
      }
      const chosen = chosenLanguage(request);
      // Nobody has chosen one: then the page goes by the device, and the site isn't told.
      const lang = chosen ?? (config.CHOSEN_LANG || deviceLanguage(request));
      if (lang !== config.AUTH_UI_LANG) {
        config.AUTH_UI_LANG = lang;
        guard(log, 'mc', () => services.mcPool.uiLanguageChanged());
      }
      if (!chosen || chosen === config.CHOSEN_LANG) return;
      config.CHOSEN_LANG = chosen;
      askSite(config, '/api/web/ui-lang', { lang: chosen }).catch((error) =>
        log.warn('web-relay', `言語を会員サイトへ送れませんでした: ${errorText(error)}`),
      );
    },
  };
}

/** As the page finds it by itself. */
export function deviceLanguage(request: Request): string {
  const device = request.acceptsLanguages().filter((tag) => tag !== '*');
  return chooseLanguage({ forced: '', cookie: '', userAgent: '', site: '', device });
}

/** Two letters; undefined for a streamer who hasn't chosen. */
export function chosenLanguage(request: Request): string | undefined {
  return /(?:^|;\s*)qvr_lang=([a-z]{2})(?:;|$)/.exec(request.get('cookie') ?? '')?.[1];
}
