import type { Express } from 'express';
import { errorText } from '../../common/error-text.ts';
import { sanitizeServerSpec } from '../../rules/devices/server-spec.ts';
import { plainLetters, textOf } from '../../rules/text.ts';
import { asRecord, numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';
import { noteFormerSeed } from './folder/server-properties.ts';
import { askedSetId } from './set-folder.ts';

const SPEC = '/api/mc-server/spec';

/** What the streamer chooses for the game: a set's server, and what the game's chat repeats. */
export function mountGameSettings(
  app: Express,
  services: Pick<Services, 'db' | 'gameTexts' | 'gate' | 'mcPool' | 'player'>,
): void {
  const { requireAuth } = services.gate;

  app.get(SPEC, requireAuth, ({ query }, response) => {
    const setId = askedSetId(query.setId);
    try {
      const spec = asRecord(setId && services.db.getServerSpec(setId));
      const properties = asRecord(spec.properties);
      response.json({
        memoryMb: numberOr(spec.memoryMb, null) || 4096,
        difficulty: spec.difficulty || 'easy',
        hardcore: textOf(properties.hardcore) === 'true',
        levelSeed: properties['level-seed'] || '',
      });
    } catch (error) {
      response.status(500).json({ error: errorText(error) });
    }
  });

  // The editor saves one field at a time.
  app.post(SPEC, requireAuth, ({ body }, response) => {
    const setId = askedSetId(body?.setId);
    if (setId === null) {
      response.status(400).json({ error: 'setId が必要です' });
      return;
    }
    try {
      const { memoryMb, difficulty, hardcore, levelSeed } = body;
      const stored = asRecord(services.db.getServerSpec(setId));
      const properties = { ...asRecord(stored.properties) };
      if (hardcore !== undefined) properties.hardcore = Boolean(hardcore);
      if (levelSeed !== undefined) properties['level-seed'] = seedIn(textOf(levelSeed ?? ''));
      const spec = sanitizeServerSpec({
        ...stored,
        ...(memoryMb !== undefined && { memoryMb }),
        ...(difficulty !== undefined && { difficulty }),
        properties,
      });
      services.db.setServerSpec(setId, spec);
      const { serverDir } = services.mcPool.getManager(setId, spec);
      const formerSeed = textOf(asRecord(stored.properties)['level-seed'] ?? '');
      if (formerSeed && levelSeed !== undefined) noteFormerSeed(serverDir, formerSeed);
      response.json({ ok: true });
    } catch (error) {
      response.status((error as { status?: number }).status ?? 500).json({ error: errorText(error) });
    }
  });

  app.get('/api/mc-chat', requireAuth, (_request, response) => {
    response.json(services.gameTexts.mcChatSettings());
  });

  app.post('/api/mc-chat', requireAuth, ({ body }, response) => {
    const chosen = asRecord(body);
    for (const name of Object.keys(services.gameTexts.mcChatSettings())) {
      const choice = Object.hasOwn(chosen, name) ? chosen[name] : undefined;
      if (typeof choice === 'boolean') services.db.setSetting(`mcchat_${name}`, choice ? '1' : '0');
    }
    response.json({ success: true, ...services.gameTexts.mcChatSettings() });
  });

  app.get('/api/player-state', requireAuth, (_request, response) => {
    response.json(services.player.getState());
  });
}

/** The game makes a number of each seed that looks like one, and another world of "−42" with a printed minus. */
function seedIn(typed: string): string {
  const plain = plainLetters(typed);
  return /^-?\d+$/.test(plain) ? plain : typed.trim();
}
