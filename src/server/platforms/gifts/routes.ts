import type { Express } from 'express';
import { textOf } from '../../../rules/text.ts';
import { numberOr } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import { mergeCatalogIntoBase } from './gift-lists.ts';
import { fetchSiteGifts } from './site-gifts.ts';

/** What pages ask about gifts. */
export function mountGiftCatalog(
  app: Express,
  services: Pick<Services, 'config' | 'db' | 'gate' | 'giftCatalog' | 'log' | 'siteReads'>,
): void {
  const { requireAuth } = services.gate;

  app.get('/api/gifts', requireAuth, async ({ query }, response) => {
    const { giftCatalog } = services;
    const platform = textOf(query.platform).toLowerCase();
    if (platform === 'kick' || platform === 'twitch') {
      response.json(await fetchSiteGifts(services, platform));
      return;
    }
    if (query.platform === 'youtube') {
      // For the next time: the picker opens with what is here.
      void giftCatalog.refreshYouTubeCatalog('picker');
      response.json({ gifts: giftCatalog.youTubeGiftsForPicker(), platform: 'youtube' });
      return;
    }
    const { region } = query;
    const asked = typeof region === 'string' && /^[a-z]{2}$/i.test(region) ? region.toUpperCase() : undefined;
    const gifts = mergeCatalogIntoBase(giftCatalog.catalogGiftsForPicker(asked), giftCatalog.loadGiftsExtra());
    gifts.sort((a, b) => numberOr(a.coins, 0) - numberOr(b.coins, 0));
    response.json({ gifts, updatedAt: giftCatalog.getCatalog()?.fetchedAt ?? null, count: gifts.length });
  });

  const region = () => services.db.getSetting('gift_picker_region') || 'JP';
  app.get('/api/gift-region', requireAuth, (_request, response) => {
    response.json({ region: region() });
  });
  app.post('/api/gift-region', requireAuth, ({ body }, response) => {
    const chosen = typeof body?.region === 'string' ? body.region.trim() : '';
    if (chosen) services.db.setSetting('gift_picker_region', chosen);
    response.json({ success: true, region: region() });
  });

  app.post('/api/catalog/refresh', requireAuth, async ({ body }, response) => {
    response.json(await services.giftCatalog.refresh(body?.force === true ? 'manual' : 'picker'));
  });
}

export function logGiftCounts({ giftCatalog, log }: Pick<Services, 'giftCatalog' | 'log'>): void {
  const count = Object.keys(giftCatalog.getCatalog()?.gifts ?? {}).length;
  log.log('catalog', `ギフトカタログ ${count}件・限定ギフト ${giftCatalog.loadGiftsExtra().length}件`);
}
