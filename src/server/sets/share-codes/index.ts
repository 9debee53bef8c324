import { cutText } from '../../../rules/text.ts';
import { httpError } from '../../lib/http-error.ts';
import type { Services } from '../../services.ts';
import { type ParsedSet, parseShareCode } from './read.ts';
import { packDocument, readDocument, SHARE_CODE_PREFIX } from './text.ts';
import { type ShareCode, writeShareCode } from './write.ts';

/** Whole sets as texts, for another streamer, another machine or the member site. Its templates are such texts, too. */
export interface ShareCodes {
  /** The set must be there. */
  buildShareCode(setId: number): ShareCode;
  /** Reads what somebody has pasted. Fails with a message for the streamer. */
  parseShareCode(pasted: unknown): ParsedSet;
  /** Adds the set with a name that no other has, all of it or nothing. Its world and plugins come later. */
  storeSet(parsed: ParsedSet, sourceTemplateId: number | null): { setId: number; name: string };
  /** Adds the set and begins to fetch its template's world and plugins. Fails as `parseShareCode` does. */
  importCode(pasted: unknown): ImportedSet;
  /** The document as it was written. Fails with a message for the streamer. */
  readDocument(pasted: unknown): Readonly<Record<string, unknown>>;

  // The member site doesn't know of a set's Minecraft server.
  /** Gives the site's code of a set with the settings of the server here. */
  withServerSpec(code: unknown, setId: number): unknown;
  /**
   * The site has made a set of the code. Stores the server's settings, which wait for a set that has yet to arrive, and
   * begins to fetch world and plugins. Such a set gets these when its game starts. Null: nobody knows which set it is.
   */
  completeSet(code: unknown, setId: number | null): Record<'willDownloadAssets' | 'assetsSkipped', boolean>;
}

export interface ImportedSet {
  setId: number;
  name: string;
  actionCount: number;
  droppedActions: number;
  /** The streamer has to pick the devices and scenes again. */
  switchbotNeedsSetup: boolean;
  willDownloadAssets: boolean;
}

const NAME_MAX = 60;

export function createShareCodes(
  services: Pick<Services, 'account' | 'config' | 'db' | 'emitters' | 'mcPool' | 'templates'>,
): ShareCodes {
  const { db } = services;

  function uniqueSetName(baseName: string): string {
    const taken = new Set(db.getAllActionSets().map(({ name }) => name));
    const base = cutText(baseName.trim(), NAME_MAX);
    let name = base;
    for (let n = 1; taken.has(name); n++) name = `${base}（取り込み${n === 1 ? '' : n}）`;
    return name;
  }

  /** Says whether there is something to fetch. */
  function beginFetching(setId: number, templateId: number | null): boolean {
    if (templateId === null || services.config.AUTH_TOKEN === '') return false;
    void services.templates.fetchTemplateAssetsForSet(setId, templateId);
    return true;
  }

  const codes: ShareCodes = {
    parseShareCode,
    readDocument,

    buildShareCode(setId) {
      const set = db.getActionSetById(setId);
      if (!set) throw httpError(404, 'セットが見つかりません');
      return writeShareCode({
        set,
        serverSpec: db.getServerSpec(setId),
        actions: db.getActionsForSet(setId),
        flags: db.getFlags(),
        roulettes: db.getRoulettesForSet(setId).map((one) => ({ ...one, gifts: db.getRouletteGifts(one.id) })),
        overlays: db.getOverlayProfiles(setId),
        activeOverlayId: db.getActiveOverlayProfileId(setId),
      });
    },

    storeSet(parsed, sourceTemplateId) {
      const { actions, categoryName, templateName, categoryIconUrl, serverSpec } = parsed;
      const { smartbarItems, overlays, activeOverlayIndex, roulettes } = parsed;
      const name = uniqueSetName(parsed.name);
      const setId = db.together(() => {
        const id = db.importActionSet(
          null,
          name,
          null,
          actions,
          categoryName,
          templateName,
          categoryIconUrl,
          smartbarItems,
          overlays,
          activeOverlayIndex,
          roulettes,
        );
        if (serverSpec) db.setServerSpec(id, serverSpec);
        db.setSourceTemplateId(id, sourceTemplateId);
        return id;
      });
      services.mcPool.getManager(setId, serverSpec);
      return { setId, name };
    },

    importCode(pasted) {
      const parsed = parseShareCode(pasted);
      if (services.account.findAccount() === null) throw httpError(401, 'ユーザーが見つかりません');
      const { actions, droppedActions, sourceTemplateId } = parsed;
      const { setId, name } = codes.storeSet(parsed, sourceTemplateId);
      services.emitters.emitSettings();
      return {
        setId,
        name,
        actionCount: actions.length,
        droppedActions,
        switchbotNeedsSetup: actions.some(
          ({ device, steps }) => device === 'switchbot' && steps?.some(({ type }) => type !== 'wait'),
        ),
        willDownloadAssets: beginFetching(setId, sourceTemplateId),
      };
    },

    withServerSpec(code, setId) {
      const spec = db.getServerSpec(setId);
      if (typeof code !== 'string' || !code.startsWith(SHARE_CODE_PREFIX) || !spec) return code;
      try {
        const document = readDocument(code);
        return packDocument({ ...document, set: { ...(document.set as object), serverSpec: spec } });
      } catch {
        return code;
      }
    },

    completeSet(code, setId) {
      let parsed: ParsedSet;
      try {
        parsed = parseShareCode(code);
      } catch {
        return { willDownloadAssets: false, assetsSkipped: false };
      }
      const { serverSpec, sourceTemplateId } = parsed;
      if (setId !== null && serverSpec) db.setServerSpec(setId, serverSpec);
      if (setId === null || !db.getActionSetById(setId)) {
        return { willDownloadAssets: false, assetsSkipped: sourceTemplateId !== null };
      }
      if (serverSpec) services.mcPool.getManager(setId, serverSpec);
      return { willDownloadAssets: beginFetching(setId, sourceTemplateId), assetsSkipped: false };
    },
  };
  return codes;
}
