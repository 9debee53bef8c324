import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { HttpRefusal } from '../../../common/ask-web.ts';
import { errorText } from '../../../common/error-text.ts';
import { replaceLargeFile } from '../../../common/write-file.ts';
import { asRecord, isRecord, numberOr } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import type { Services } from '../../services.ts';

/**
 * The one list of all TikTok gifts. The member site compiles it from what the streamers' lives report; here is a copy of
 * it and, until there is one, a short list that ships with the program.
 */
export interface CatalogClient {
  /** The very same record until the content changes, so that whoever derives something from it can keep that. */
  getCatalog(): MasterCatalog | null;
  /** Fetches the catalogue when the site has a newer one. Never fails. While it runs, every caller gets its result. */
  refresh(reason: RefreshReason): Promise<CatalogRefreshResult>;
}

/** Every record is by gift id. What the site sends for a gift is stored as it is. */
export interface MasterCatalog {
  version: number | null;
  gifts: Readonly<Record<string, unknown>>;
  /** For each gift its names by region. */
  names: Readonly<Record<string, unknown>>;
  /** For each gift a record whose keys are the regions in which it was seen. */
  observations: Readonly<Record<string, unknown>>;
  /** When this copy was stored. */
  fetchedAt: string | null;
}

/** "picker": somebody opens the gift picker, which asks at most every ten minutes. "manual": the update button. */
export type RefreshReason = 'startup' | 'connect' | 'picker' | 'manual';

export type CatalogRefreshResult =
  | { ok: true; updated: true; version: number | null; giftCount: number }
  | { ok: true; upToDate: true; version: number }
  | { ok: true; skipped: true }
  /** "not-logged-in", "not-initialized", "http-<status>", "network", "bad-response" or "write-failed". */
  | { ok: false; error: string };

const PICKER_THROTTLE_MS = 10 * 60_000;

export function createCatalogClient(services: Pick<Services, 'config' | 'log'>): CatalogClient {
  const { PROGRAM_DIR, USER_DATA } = services.config;
  const CATALOG_FILE = join(USER_DATA, 'master_catalog.json');
  let _cache: { mtimeMs: number; catalog: MasterCatalog | null } | null = null;
  /** Undefined until it is needed for the first time. */
  let seed: MasterCatalog | null | undefined;
  let _lastOkAt = Number.NEGATIVE_INFINITY;
  let _inflight: Promise<CatalogRefreshResult> | null = null;

  function storedCatalog(): MasterCatalog | null {
    try {
      const { mtimeMs } = statSync(CATALOG_FILE);
      if (_cache?.mtimeMs !== mtimeMs) _cache = { mtimeMs, catalog: parseCatalog(readFileSync(CATALOG_FILE, 'utf8')) };
      return _cache.catalog;
    } catch {
      return null;
    }
  }

  function readSeed(): MasterCatalog | null {
    try {
      return parseCatalog(readFileSync(join(PROGRAM_DIR, 'resources', 'catalog-seed.json'), 'utf8'));
    } catch {
      return null;
    }
  }

  async function fetchCatalog(reason: RefreshReason): Promise<CatalogRefreshResult> {
    const { config, log } = services;
    if (!config.AUTH_TOKEN) {
      log.log('catalog', `取得スキップ(${reason}): 未ログイン（トークン無し）`);
      return { ok: false, error: 'not-logged-in' };
    }
    if (!config.MEMBER_SITE_URL || !USER_DATA) {
      log.log('catalog', `取得スキップ(${reason}): 未初期化`);
      return { ok: false, error: 'not-initialized' };
    }
    // Never the version of the shipped list: were it the site's by chance, the real one would never come.
    const version = numberOr(storedCatalog()?.version, 0);
    let answer: unknown;
    try {
      answer = await askSite(config, `/api/catalog?version=${version}`);
    } catch (error) {
      log.log('catalog', `取得失敗(${reason}): ${errorText(error)}`);
      return { ok: false, error: error instanceof HttpRefusal ? `http-${error.status}` : 'network' };
    }
    if (!isRecord(answer) || (answer.upToDate !== true && (answer.version == null || !hasGifts(answer)))) {
      log.log('catalog', `取得(${reason}): 想定外の応答形式のため無視`);
      return { ok: false, error: 'bad-response' };
    }
    if (answer.upToDate === true) {
      _lastOkAt = performance.now();
      log.log('catalog', `最新（version ${version}・変更なし）[${reason}]`);
      return { ok: true, upToDate: true, version };
    }
    return store(reason, { ...catalogOf(answer), fetchedAt: new Date().toISOString() });
  }

  async function store(reason: RefreshReason, catalog: MasterCatalog): Promise<CatalogRefreshResult> {
    const { log } = services;
    try {
      await replaceLargeFile(CATALOG_FILE, JSON.stringify(catalog));
      // Not left to the next reader: two files written within one tick of the clock have the same time.
      _cache = { mtimeMs: statSync(CATALOG_FILE).mtimeMs, catalog };
    } catch (error) {
      log.log('catalog', `保存失敗(${reason}): ${errorText(error)}`);
      return { ok: false, error: 'write-failed' };
    }
    _lastOkAt = performance.now();
    const { version, gifts } = catalog;
    const giftCount = Object.keys(gifts).length;
    log.log('catalog', `更新[${reason}]: version ${version}・${giftCount}件を master_catalog.json に保存`);
    return { ok: true, updated: true, version, giftCount };
  }

  return {
    getCatalog() {
      const stored = storedCatalog();
      if (stored) return stored;
      if (seed === undefined) seed = readSeed();
      return seed;
    },
    async refresh(reason) {
      if (reason === 'picker' && performance.now() - _lastOkAt < PICKER_THROTTLE_MS) return { ok: true, skipped: true };
      _inflight ??= fetchCatalog(reason).finally(() => {
        _inflight = null;
      });
      return _inflight;
    },
  };
}

function parseCatalog(text: string): MasterCatalog | null {
  try {
    const content: unknown = JSON.parse(text);
    return isRecord(content) && hasGifts(content) ? catalogOf(content) : null;
  } catch {
    return null;
  }
}

/** With an empty list nobody could choose a gift any more. */
function hasGifts({ gifts }: Readonly<Record<string, unknown>>): boolean {
  return Object.keys(asRecord(gifts)).length > 0;
}

function catalogOf(content: Readonly<Record<string, unknown>>): MasterCatalog {
  const { version, gifts, names, observations, fetchedAt } = content;
  return {
    version: numberOr(version, null),
    gifts: asRecord(gifts),
    names: asRecord(names),
    observations: asRecord(observations),
    fetchedAt: typeof fetchedAt === 'string' ? fetchedAt : null,
  };
}
