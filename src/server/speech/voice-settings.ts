import type { TtsSettings } from '../../rules/speech/tts-records.ts';
import { asRecord, isRecord } from '../../rules/values.ts';
import { askSite, jsonOf } from '../lib/ask-site.ts';
import { createInOrder } from '../lib/in-order.ts';
import type { Services } from '../services.ts';

/**
 * How the streamer wants the live to be read, as the member site said last. Who wants silence has it at once: an "off"
 * that the site hasn't heard holds over all that it says, also after a restart, and is told until it has heard it. An
 * "on" counts only when it has, for another device may be reading.
 */
export interface VoiceSettings {
  /** Empty until the site has said something. */
  readonly now: TtsSettings;
  /** Somebody else has signed in, and what is stored is his. */
  reload(): void;
  /** Asks the site again. A failure keeps the old ones. */
  refresh(): Promise<void>;
  /** Gives them as they are stored now. Fails when the site doesn't take them. */
  save(settings: TtsSettings): Promise<TtsSettings>;
  /** An "on" fails when the site hasn't taken it. */
  turn(on: boolean): Promise<void>;
  /** Completes when no save is on its way. An "off" can wait for the next start. Never fails. */
  saved(): Promise<unknown>;
}

const PATH = '/api/web/tts';
const STORED = 'tts_settings';
/** Whether there is an "off" that the site hasn't heard. */
const UNHEARD = 'tts_off_unheard';
const TELL_AGAIN_MS = 5_000;
/** The streamer waits for it. */
const SHORT_LIMIT_MS = 5_000;

/** `onChange` hears of everything that may have changed them. */
export function createVoiceSettings(
  services: Pick<Services, 'config' | 'db' | 'member'>,
  onChange: (now: TtsSettings) => void,
): VoiceSettings {
  const inOrder = createInOrder();
  let stored: string;
  let said: TtsSettings;
  let isSilenced: boolean;
  read();
  /** What the site answers to an earlier question is old. */
  let questions = 0;
  let presses = 0;
  let retry: NodeJS.Timeout | undefined;
  let lastSave: Promise<unknown> = Promise.resolve();

  function read() {
    stored = services.db.getSetting(STORED) ?? '{}';
    said = asRecord(jsonOf(stored));
    isSilenced = services.db.getSetting(UNHEARD) === 'true';
  }

  const now = () => (isSilenced ? { ...said, on: false } : said);

  function setSilenced(isSo: boolean) {
    if (isSo !== isSilenced) services.db.setSetting(UNHEARD, String(isSo));
    isSilenced = isSo;
  }

  function take(settings: TtsSettings) {
    questions += 1;
    said = settings;
    const text = JSON.stringify(said);
    if (text !== stored) services.db.setSetting(STORED, text);
    stored = text;
    onChange(now());
  }

  /** `press`: the last one that the settings know of. */
  function hasHeard(settings: TtsSettings, press: number): TtsSettings {
    if (press === presses) setSilenced(false);
    take(settings);
    return settings;
  }

  /** Before a change, for the site takes the record as a whole. */
  const readNow = async () =>
    recordIn(await askSite(services.config, PATH, undefined, { timeLimitMs: SHORT_LIMIT_MS }));

  async function send(settings: TtsSettings, press: number): Promise<TtsSettings> {
    return hasHeard(recordIn(await askSite(services.config, PATH, { settings }, { method: 'PUT' })), press);
  }

  async function tellOff() {
    clearTimeout(retry);
    if (!services.config.AUTH_TOKEN) return;
    await inOrder(STORED, async () => {
      if (!isSilenced) return;
      if (!(await services.member.identify())) throw new Error('whose voice it is, nobody knows');
      const press = presses;
      const settings = await readNow();
      if (settings.on === true) await send({ ...settings, on: false }, press);
      else hasHeard(settings, press);
    }).catch(() => {
      clearTimeout(retry);
      retry = setTimeout(tellOff, TELL_AGAIN_MS);
    });
  }

  function turnOff() {
    presses += 1;
    setSilenced(true);
    onChange(now());
    void tellOff();
  }

  async function turnOn() {
    presses += 1;
    const press = presses;
    await inOrder(STORED, async () => {
      const settings = await readNow();
      await send({ ...settings, on: true }, press).catch((error) => {
        // It may have arrived, and only the answer was lost.
        if (press === presses && now().on !== true) turnOff();
        throw error;
      });
    });
  }

  return {
    get now() {
      return now();
    },

    reload() {
      read();
      onChange(now());
    },

    async refresh() {
      if (!services.config.AUTH_TOKEN || !services.member.isKnown) return;
      if (isSilenced) return tellOff();
      questions += 1;
      const mine = questions;
      const answer = await askSite(services.config, PATH).then(recordIn, () => null);
      if (answer && mine === questions) take(answer);
    },

    async save(settings) {
      if (settings.on === false && now().on === true) turnOff();
      const press = presses;
      const answer = inOrder(STORED, () => send(settings, press));
      lastSave = answer.catch(() => {});
      return answer;
    },

    turn: async (on) => (on ? turnOn() : turnOff()),
    saved: () => lastSave,
  };
}

function recordIn(answer: unknown): TtsSettings {
  const { settings } = asRecord(answer);
  if (!isRecord(settings)) throw new Error('読み上げの設定がない応答');
  return settings;
}
