import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { errorText } from '../../../common/error-text.ts';
import { replaceFile, replaceLargeFile } from '../../../common/write-file.ts';
import { isKeyOf } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';

/**
 * The streamer's own pictures and sounds, as files named after their content. Database, relay and pages carry only the
 * address, and the same picture is kept once.
 */
export interface ActionMedia {
  /** What to store for a picture: a file that stands in the text itself ("data:…") becomes one of ours. */
  persistActionImage(value: unknown): unknown;
  persistAudioFile(value: unknown): unknown;
  /** Gives its address. Fails when it can't be written. */
  keepFile(kind: MediaKind, type: string, bytes: Uint8Array): Promise<string>;
  /** For rules from before there were files. */
  migrateActionImages(): void;
}

const PICTURE_TYPES = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/jpg': '.jpg',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/svg+xml': '.svg',
};
const SOUND_TYPES = {
  'audio/mpeg': '.mp3',
  'audio/mp3': '.mp3',
  'audio/wav': '.wav',
  'audio/x-wav': '.wav',
  'audio/wave': '.wav',
  'audio/ogg': '.ogg',
  'audio/webm': '.webm',
  'audio/mp4': '.m4a',
  'audio/aac': '.m4a',
  'audio/x-m4a': '.m4a',
};

/** `otherwise`: the ending for a type that isn't on the list. */
const KINDS = {
  picture: { place: '/action-images/', folder: 'action-images', types: PICTURE_TYPES, otherwise: '.png' },
  background: { place: '/overlay-bg/', folder: 'backgrounds', types: PICTURE_TYPES, otherwise: '.png' },
  sound: { place: '/action-files/', folder: 'action-files', types: SOUND_TYPES, otherwise: '.mp3' },
};
type MediaKind = keyof typeof KINDS;

export function createActionMedia({ config, db }: Pick<Services, 'config' | 'db'>): ActionMedia {
  function placeOf(kind: MediaKind, type: string, bytes: Uint8Array) {
    const { place, folder, types, otherwise } = KINDS[kind];
    const known = type.toLowerCase();
    const ending = isKeyOf(types, known) ? types[known] : otherwise;
    const name = createHash('sha256').update(bytes).digest('hex') + ending;
    return { path: join(config.USER_DATA, folder, name), address: place + name };
  }

  function persist(kind: MediaKind, value: unknown): unknown {
    const [, type = '', isBase64, content = ''] =
      (typeof value === 'string' && /^data:([^;,]*)(;base64)?,(.*)$/s.exec(value)) || [];
    if (!content) return value || null;
    try {
      const bytes = Buffer.from(isBase64 ? content : decodeURIComponent(content), isBase64 ? 'base64' : 'utf8');
      const { path, address } = placeOf(kind, type, bytes);
      if (!existsSync(path)) replaceFile(path, bytes);
      return address;
    } catch (error) {
      console.error(`[${KINDS[kind].folder}] 保存に失敗: ${errorText(error)}`);
      return value;
    }
  }

  const media: ActionMedia = {
    persistActionImage: (value) => persist('picture', value),
    persistAudioFile: (value) => persist('sound', value),

    async keepFile(kind, type, bytes) {
      const { path, address } = placeOf(kind, type, bytes);
      if (!existsSync(path)) await replaceLargeFile(path, bytes);
      return address;
    },

    migrateActionImages() {
      try {
        let count = 0;
        for (const { id, action_image: stored } of db.getAllActionImagesRaw()) {
          if (!stored.startsWith('data:')) continue;
          const address = media.persistActionImage(stored);
          if (typeof address !== 'string' || address === stored) continue;
          db.updateActionImage(id, address);
          count++;
        }
        if (count > 0) console.log(`[migrate] 画像をファイル化: ${count}件`);
      } catch (error) {
        console.error(`[migrate] 画像ファイル化でエラー: ${errorText(error)}`);
      }
    },
  };
  return media;
}
