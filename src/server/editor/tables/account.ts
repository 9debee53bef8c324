import { wrongInTiktokId } from '../../../rules/live/tiktok-id.ts';
import { twitchNameOf } from '../../../rules/live/twitch-name.ts';
import { normalizeTiktokId } from '../../../rules/matching/trigger-match.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { isRecord } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import { guard } from '../../lib/guard.ts';
import { isSiteMode } from '../../lib/site-mode.ts';
import type { Services } from '../../services.ts';
import { type Fields, Refusal, type Routes } from '../route.ts';

const LONGEST_NAME = 100;
/** What is kept here will do, and until it is there the page can't connect. */
const SITE_LIMIT_MS = 5000;

/** Which of the names kept here the site doesn't have yet. It would take them back, also after a restart: pulls look here. */
const UNSENT = 'profile_unsent';

const KICK_NOT_SAVED = 'Kick のチャンネル名を保存できませんでした（通信を確認してもう一度保存してください）';

const SAVED = { ok: true, success: true };

/** The streamer's names on the platforms and in the game. */
export function accountRoutes(
  services: Pick<Services, 'account' | 'config' | 'db' | 'log' | 'member' | 'player' | 'siteReads'>,
): Routes {
  const { config, db } = services;
  /** An answer of the site that set out before one of them is old. */
  let saves = 0;

  const streamerId = () => services.account.findAccount() ?? 0;

  function storedProfile(): Fields {
    const user = db.getUserByStreamerId(streamerId());
    if (!user) return {};
    const { tiktokId, minecraftUsername, youtubeChannelId, kickChannel, kickRooms, twitchChannel } = user;
    const avatarUrl = db.getStreamerProfile(streamerId())?.avatarUrl ?? '';
    const kickReady = kickRooms !== null;
    return { tiktokId, minecraftUsername, avatarUrl, youtubeChannelId, kickChannel, kickReady, twitchChannel };
  }

  function unsentNames(): Names {
    const unsent = db.getSetting(UNSENT)?.split(',') ?? [];
    const stored = Object.entries(storedProfile());
    return Object.fromEntries(stored.filter(([name]) => unsent.includes(name)));
  }

  function storeNames(tiktokId: string, minecraftUsername: string) {
    const stored = db.getStreamerProfile(streamerId());
    const isNewPlayer = stored?.minecraftUsername !== minecraftUsername;
    if (stored?.tiktokId === tiktokId && !isNewPlayer) return;
    db.updateStreamerProfile(streamerId(), tiktokId, minecraftUsername);
    if (!isNewPlayer) return;
    // The next gift needs the new player, not the next regular look at who is online.
    guard(services.log, 'mc', () => {
      services.player.syncPlayerResolverTarget();
      services.player.resolveNow();
    });
  }

  return {
    'GET /api/web/profile': async () => {
      // They may be somebody else's names, and his live. The page waits.
      if (!(await services.member.identify())) return {};
      const stored = storedProfile();
      const savesBefore = saves;
      const said =
        isSiteMode(services) &&
        (await services.siteReads
          .read((signal) => askSite(config, '/api/web/profile', undefined, { signal, timeLimitMs: SITE_LIMIT_MS }))
          .catch(() => null));
      if (!isRecord(said) || said.error || db.getSetting(UNSENT) || saves !== savesBefore) return storedProfile();

      const tiktokId = normalizeTiktokId(said.tiktokId);
      const minecraftUsername = textOf(said.minecraftUsername ?? '').trim();
      storeNames(tiktokId || textOf(stored.tiktokId), minecraftUsername || textOf(stored.minecraftUsername));
      const isSameFace = tiktokId !== '' && tiktokId === stored.tiktokId;
      return { ...stored, ...said, avatarUrl: said.avatarUrl || (isSameFace ? stored.avatarUrl : '') };
    },

    'POST /api/web/profile': {
      pull: 'profile',
      // A live can begin at once, whether the site is there or not.
      first({ body }) {
        // Kick's rooms are known to the site alone, and without them its name is of no use.
        const { kickChannel, ...names } = namesIn(body);
        const message = wrongInTiktokId(names.tiktokId ?? '');
        if (message) throw new Refusal(400, { error: 'no TikTok id', message });
        saves++;
        db.setSetting(UNSENT, Object.keys({ ...unsentNames(), ...names }).join());
        const stored = db.getStreamerProfile(streamerId());
        const { tiktokId = stored?.tiktokId, minecraftUsername = stored?.minecraftUsername } = names;
        storeNames(tiktokId ?? '', minecraftUsername ?? '');
        if (names.twitchChannel !== undefined) db.updateStreamerTwitch(streamerId(), twitchNameOf(names.twitchChannel));
      },
      body: ({ body }) => ({ ...unsentNames(), ...namesIn(body) }),
      answer({ ok, kick, ...said }) {
        if (ok === false) return { ok, ...said };
        db.setSetting(UNSENT, '');
        return { ...SAVED, ...(isRecord(kick) && { kick }) };
      },
      local() {
        db.setSetting(UNSENT, '');
        return SAVED;
      },
      failed: {
        error: 'relay failed',
        message: 'この端末には保存しましたが、サイトへ届きませんでした（通信を確認してもう一度保存してください）',
      },
      failedFor({ body: { kickChannel = storedProfile().kickChannel } }) {
        return kickChannel === storedProfile().kickChannel ? undefined : KICK_NOT_SAVED;
      },
    },

    'GET /api/live/youtube/config': { failed: { error: 'youtube config unreachable' } },
    'POST /api/live/youtube/config': {
      pull: 'youtube-config',
      failed: {
        error: 'relay failed',
        message: 'サイトへ届きませんでした（通信を確認してもう一度保存してください）',
      },
    },
  };
}

type Names = Partial<Record<'tiktokId' | 'minecraftUsername' | 'kickChannel' | 'twitchChannel', string>>;

/** What the page didn't send keeps its stored value. */
function namesIn({ tiktokId, minecraftUsername, kickChannel, twitchChannel }: Fields): Names {
  const text = (value: unknown) => cutText(textOf(value ?? '').trim(), LONGEST_NAME);
  return {
    ...(tiktokId !== undefined && { tiktokId: cutText(normalizeTiktokId(tiktokId), LONGEST_NAME) }),
    ...(minecraftUsername !== undefined && { minecraftUsername: text(minecraftUsername) }),
    ...(kickChannel !== undefined && { kickChannel: textOf(kickChannel ?? '') }),
    ...(twitchChannel !== undefined && { twitchChannel: textOf(twitchChannel ?? '') }),
  };
}
