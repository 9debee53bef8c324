import { join } from 'node:path';
import { errorText } from '../../../common/error-text.ts';
import { readJson } from '../../../common/read-json.ts';
import { replaceLargeFile } from '../../../common/write-file.ts';
import type { FlatEvent } from '../../../rules/live/flat-event.ts';
import { pickImageUrl } from '../../../rules/live/live-event.ts';
import { textOf } from '../../../rules/text.ts';
import { asList, asRecord, isRecord, numberOr } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import { createInOrder } from '../../lib/in-order.ts';
import type { Services } from '../../services.ts';
import type { TikTokConnection } from '../tiktok/index.ts';
import type { CatalogClient } from './catalog-client.ts';
import { commonGiftIds, type ExtraGift } from './gift-lists.ts';

/**
 * Gifts that the catalogue lacks: what TikTok lists for the streamer's room alone, and what arrives without being on any
 * list. They are kept until the next connection to TikTok brings the room's new list.
 */
export interface LimitedGifts {
  /** Reads the file each time. One that can't be read is an empty list. */
  loadGiftsExtra(): ExtraGift[];
  /** After a connection to TikTok. Never fails: without the room's list the usual gifts are still there. */
  mergeFetchedGifts(
    connection: Pick<TikTokConnection, 'fetchAvailableGifts'>,
    tiktokId: string,
    username: string,
  ): Promise<void>;
  /** Returns at once; whatever it takes is done after the gift. */
  learnUnknownGift(event: FlatEvent): void;
}

export function createLimitedGifts(
  services: Pick<Services, 'config' | 'emitters' | 'log'>,
  { getCatalog }: Pick<CatalogClient, 'getCatalog'>,
): LimitedGifts {
  const { USER_DATA } = services.config;
  const GIFTS_EXTRA_FILE = join(USER_DATA, 'gifts_extra.json');
  const GIFTS_IDS_FILE = join(USER_DATA, 'gifts_ids.json');
  /** So that a gift is looked up once, however often it comes. */
  const learnCheckedGiftIds = new Set<string>();
  /** Two new gifts never overwrite each other in the file. */
  const inOrder = createInOrder();
  const note = (line: string) => services.log.log('gift-merge', line);

  const loadGiftsExtra = () => asList(readJson(GIFTS_EXTRA_FILE).gifts).filter(isRecord);
  /** Of the room's last list, by name. */
  const loadGiftsIds = () => asRecord(readJson(GIFTS_IDS_FILE).ids);

  function saveGiftsExtra(gifts: ExtraGift[]): Promise<void> {
    return writeJson(GIFTS_EXTRA_FILE, { updatedAt: new Date().toISOString(), count: gifts.length, gifts });
  }

  async function saveGiftsIds(gifts: RoomGift[]) {
    const idsByName = new Map<string, unknown>();
    for (const { name, id } of gifts) if (name && !idsByName.has(name)) idsByName.set(name, id);
    const ids = Object.fromEntries(idsByName);
    try {
      await writeJson(GIFTS_IDS_FILE, { updatedAt: new Date().toISOString(), count: idsByName.size, ids });
      note(`name→id対応表 ${idsByName.size}件を gifts_ids.json に保存`);
    } catch (error) {
      note(`gifts_ids.json 保存失敗: ${errorText(error)}`);
    }
  }

  async function learn(gift: { id: string; name: string; coins: number; img: string }) {
    const { id, name } = gift;
    const extras = loadGiftsExtra();
    const known = [...Object.values(loadGiftsIds()), ...extras.map((extra) => extra.id)];
    if (known.some((knownId) => textOf(knownId) === id)) return;
    await saveGiftsExtra([...extras, gift]);
    console.log(`[gift-merge] 未知ギフトを学習: ${name} (id:${id})`);
    note(`未知ギフトを学習: ${name} (id:${id})`);
    void contributeGiftToVps(gift);
  }

  /** Every streamer gets it with the next catalogue. Until then it works here, so a failure doesn't matter. */
  async function contributeGiftToVps(gift: { id: string; name: string }) {
    if (!services.config.AUTH_TOKEN) return;
    const answer = await askSite(services.config, '/api/catalog/contribute', { gift }).catch(() => null);
    if (asRecord(answer).added === true) note(`共有カタログへ登録: ${gift.name} (id:${gift.id})`);
  }

  return {
    loadGiftsExtra,

    async mergeFetchedGifts(connection, tiktokId, username) {
      try {
        const reported = asList(await connection.fetchAvailableGifts());
        if (reported.length === 0) return;
        const gifts = reported.flatMap(roomGift);
        await saveGiftsIds(gifts);

        const catalog = getCatalog();
        const known = catalog ? commonGiftIds(catalog) : new Set();
        if (known.size === 0) {
          // Each of the room's hundreds of gifts would count as limited.
          note('カタログが空のため限定ギフトの抽出を見送った（丸ごと追加の事故を避ける）');
          console.warn('[ギフトマージ] カタログが空のため見送り');
          return;
        }
        const extras = gifts.filter(({ id }) => {
          const key = textOf(id);
          if (known.has(key)) return false;
          known.add(key);
          return true;
        });
        await inOrder(GIFTS_EXTRA_FILE, () => saveGiftsExtra(extras));
        // A learnt gift that has just gone from the file is learnt again when it comes.
        learnCheckedGiftIds.clear();
        const what = `${extras.length}件を gifts_extra.json に保存`;
        note(`@${tiktokId || '?'} 取得${reported.length}件 → 限定/不足${what}`);
        console.log(`[ギフトマージ] @${tiktokId || '?'} 限定/不足ギフト ${what}`);
        if (extras.length > 0) {
          services.emitters.emitLog(`🎁 この配信の限定ギフト ${extras.length}件をギフト一覧に追加しました`, username);
        }
      } catch (error) {
        console.error('[ギフトマージ] 失敗:', errorText(error));
        note(`失敗: ${errorText(error)}`);
        services.emitters.emitLog('⚠️ 限定ギフトの取得に失敗しました（通常ギフトはそのまま使えます）', username);
      }
    },

    learnUnknownGift({ platform, giftId, giftName, diamondCount, giftPictureUrl }) {
      // The ids of other platforms are words, and their gifts have lists of their own.
      if (platform !== 'tiktok' || !giftId) return;
      const id = textOf(giftId);
      if (learnCheckedGiftIds.has(id)) return;
      learnCheckedGiftIds.add(id);
      const gift = { id, name: giftName || `gift-${id}`, coins: numberOr(diamondCount, 0), img: giftPictureUrl || '' };
      setImmediate(() => {
        inOrder(GIFTS_EXTRA_FILE, () => learn(gift)).catch((error) => {
          note(`未知ギフト学習失敗 (id:${id}): ${errorText(error)}`);
        });
      });
    },
  };
}

type RoomGift = { name: string; coins: unknown; img: string; id: unknown };

function roomGift(reported: unknown): RoomGift[] {
  const { id, name, diamond_count: coins, image, icon } = asRecord(reported);
  if (!id) return [];
  return [{ name: textOf(name ?? ''), coins, img: pickImageUrl(image) || pickImageUrl(icon), id }];
}

function writeJson(path: string, content: object): Promise<void> {
  return replaceLargeFile(path, JSON.stringify(content, null, 2));
}
