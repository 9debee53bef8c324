import { readFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { askWeb, HttpRefusal } from '../../../common/ask-web.ts';
import { errorText } from '../../../common/error-text.ts';
import type { OverlayPayload } from '../../../rules/overlay/overlay-payload.ts';
import { asRecord } from '../../../rules/values.ts';
import { sleep } from '../../lib/sleep.ts';
import type { Services } from '../../services.ts';

/** Uploads pictures that lie on this machine alone, so that the overlays on the member site have them too. */
export interface LocalPictures {
  /** The same with addresses that the site can load. A picture that it doesn't have, or not yet, is null. */
  withSiteAddresses(shown: Shown): Shown;
  /** Settles when the pictures are there that this has begun to upload for the first time, or soon. Null without any. */
  newOnes(): Promise<unknown> | null;
}

type Shown = Pick<OverlayPayload, 'settings' | 'actions'>;

const TYPES = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
]);
const LARGEST = 10 * 1024 * 1024;
const UPLOAD_LIMIT_MS = 30_000;
/** Overlays without their pictures are better than none. */
const WAIT_MS = 10_000;
/** What could not be sent may be large, and the stream needs the line. */
const RETRY_MS = 60_000;
const AT_ONCE = 4;

/** What can't be sent, now or ever. */
class Unsendable extends Error {}

export function createLocalPictures({ config, log }: Pick<Services, 'config' | 'log'>): LocalPictures {
  const folders = new Map([
    ['/bundled-images/', config.IMAGES_SRC],
    ['/action-images/', join(config.USER_DATA, 'action-images')],
    ['/overlay-bg/', join(config.USER_DATA, 'backgrounds')],
  ]);
  /** By address here; null while it isn't on the site. A file never changes under its name. */
  const siteAddresses = new Map<string, string | null>();
  const lanes: Promise<void>[] = [];
  /** Each update would wait for a picture that can't be sent now. */
  const waitedFor = new Set<string>();
  let hasNew = false;
  let isFailing = false;

  function siteAddress(address: string | null): string | null {
    if (address?.startsWith('/api/images/file/')) return config.MEMBER_SITE_URL + address;
    const place = /^\/[\w-]+\//.exec(address ?? '')?.[0] ?? '';
    const folder = folders.get(place);
    if (!address || !folder) return address;
    if (!siteAddresses.has(address)) {
      siteAddresses.set(address, null);
      hasNew ||= !waitedFor.has(address);
      waitedFor.add(address);
      const lane = siteAddresses.size % AT_ONCE;
      const before = lanes[lane] ?? Promise.resolve();
      lanes[lane] = before.then(() => send(address, join(folder, basename(address)), place === '/overlay-bg/'));
    }
    return siteAddresses.get(address) ?? null;
  }

  async function send(address: string, path: string, isBackground: boolean) {
    try {
      siteAddresses.set(address, await upload(config, path, isBackground));
      isFailing = false;
    } catch (error) {
      const isFinal = error instanceof Unsendable;
      if (!isFinal) setTimeout(() => siteAddresses.delete(address), RETRY_MS);
      if (isFinal || !isFailing) {
        log.warn('overlay-relay', `会員サイトのオーバーレイに画像が出ません: ${address}（${errorText(error)}）`);
      }
      isFailing ||= !isFinal;
    }
  }

  return {
    withSiteAddresses({ settings, actions }) {
      const { rouletteItems } = settings;
      return {
        settings: {
          ...settings,
          bgUrl: siteAddress(settings.bgUrl),
          ...(rouletteItems && {
            rouletteItems: rouletteItems.map((roulette) => ({
              ...roulette,
              items: roulette.items.map((item) => ({ ...item, image: siteAddress(item.image) })),
            })),
          }),
        },
        actions: actions.map((row) => ({ ...row, actionImage: siteAddress(row.actionImage) })),
      };
    },

    newOnes() {
      if (!hasNew) return null;
      hasNew = false;
      return Promise.race([Promise.all(lanes), sleep(WAIT_MS)]);
    },
  };
}

async function upload(config: Services['config'], path: string, isBackground: boolean): Promise<string> {
  const type = TYPES.get(extname(path).toLowerCase());
  if (!type) throw new Unsendable('対応していない形式です');
  const bytes = await readFile(path).catch((error) => {
    throw new Unsendable(errorText(error));
  });
  if (bytes.length > LARGEST) throw new Unsendable('10MBを超えています');

  const form = new FormData();
  form.append('image', new Blob([bytes], { type }), basename(path));
  if (isBackground) form.append('kind', 'background');
  try {
    const answer = await askWeb(`${config.MEMBER_SITE_URL}/api/web/overlay-image`, {
      method: 'POST',
      headers: { authorization: `Bearer ${config.AUTH_TOKEN}` },
      body: form,
      timeLimitMs: UPLOAD_LIMIT_MS,
    });
    const { url } = asRecord(JSON.parse(answer));
    if (typeof url === 'string' && url) return url;
    throw new Error('no address');
  } catch (error) {
    // It won't take this file. Any other refusal can pass.
    if (error instanceof HttpRefusal && [400, 413, 415, 422].includes(error.status))
      throw new Unsendable(error.message);
    throw error;
  }
}
