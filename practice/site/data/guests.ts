import { MY_SCREEN_SLOTS } from '../../../src/rules/overlay/my-screen.ts';
import { asList, asRecord } from '../../../src/rules/values.ts';
import { isForGuest } from './asking.ts';
import {
  type AccountPart,
  createStreamerData,
  type SiteRow,
  type SiteTable,
  type StreamerData,
} from './streamer-data.ts';

/**
 * Whoever looks around without an account sees nothing of the streamer. Guests have data of their own, which begin
 * empty, and what they make is the streamer's as soon as they have signed in.
 */
export interface Guests {
  /** For every topic of the site: the streamer's data, and while a guest is answered, the guest's. */
  data: StreamerData;
  /** Who made this as a guest has signed in. */
  handOver(): void;
}

/** These belong to an account. The page shows all sites to a guest. */
const NOT_YET = { youtube: false, kick: false, twitch: false };

export function createGuests(streamer: StreamerData, file?: string): Guests {
  const guest = createStreamerData(file, () => {});
  guest.features = { ...guest.features, ...NOT_YET };
  const own: Partial<StreamerData> = {
    // What is handed over keeps its id, for the page has it open.
    newId: (table) => Math.max(streamer.newId(table), guest.newId(table)),
    keep() {
      streamer.keep();
      guest.keep();
    },
  };
  const data = new Proxy(streamer, {
    get: (_, name: keyof StreamerData) => own[name] ?? (isForGuest() ? guest : streamer)[name],
    set: (_, name, value) => Reflect.set(isForGuest() ? guest : streamer, name, value),
  });
  return { data, handOver: () => handOver(guest, streamer) };
}

/** Of what there is once for an account, the streamer's own stays. */
function handOver(guest: StreamerData, streamer: StreamerData) {
  const { cursor, features, effects, ...made } = guest.changesSince(0);
  const openSet = guest.account('open_set');
  for (const [name, part] of Object.entries(made)) {
    if (Array.isArray(part)) handOverRows(name as SiteTable, guest, streamer);
    else {
      streamer.saveAccount(name as AccountPart, { ...asRecord(part), ...streamer.account(name as AccountPart) });
      guest.saveAccount(name as AccountPart, {});
    }
  }
  // The set that the guest had open stays open.
  if (openSet.id) streamer.saveAccount('open_set', openSet);

  const lastId = Math.max(0, ...streamer.effects.map(({ id }) => Number(id)));
  const added = guest.effects.map((effect, place) => ({ ...effect, id: lastId + 1 + place }));
  streamer.effects = [...streamer.effects, ...added];
  guest.effects = [];
}

function handOverRows(table: SiteTable, guest: StreamerData, streamer: StreamerData) {
  for (const row of guest.rows(table)) {
    const slot = table === 'my_screen' ? freeSlot(streamer, row) : row.slot;
    if (slot !== null) streamer.save(table, slot === undefined ? row : { ...row, slot });
    guest.remove(table, row);
  }
}

/** The streamer's own arrangements stay where they are. */
function freeSlot(streamer: StreamerData, { slot, items }: SiteRow): unknown {
  if (asList(items).length === 0) return null;
  const taken = streamer.rows('my_screen').filter((row) => asList(row.items).length > 0);
  const slots = [slot, ...Array(MY_SCREEN_SLOTS).keys()];
  return slots.find((one) => !taken.some((row) => row.slot === one)) ?? null;
}
