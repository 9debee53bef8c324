/*
 * Serves the settings, names and order of a set's overlay slots, and one shared look for the
 * rankings. The slot routes go through ofSet, which finds the set and turns the returned record
 * into the answer, and most then pick a row with slotIn. Slot numbers run from 0 without gaps:
 * adding relies on that, and deleting restores it. The ranking routes stand apart and turn three
 * stored looks into one flat record and back.
 */
import type { Express, Request, Response } from 'express';
import { normalizeRankings } from '../../../src/rules/overlay/account-overlay.ts';
import { normalizeSetSettings } from '../../../src/rules/overlay/overlay-settings.ts';
import { type AccountRankings, rankLookOf, storedRankLook } from '../../../src/rules/overlay/ranking-looks.ts';
import { asRecord } from '../../../src/rules/values.ts';
import { newName } from '../answers.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';

const MOST_SLOTS = 5;

/** How the streamer's overlays look: the slots of each set, and the rankings, which all sets share. */
export function mountLooks(app: Express, data: StreamerData): void {
  // The filter makes a new array, so sorting it doesn't reorder the stored rows.
  const slotsOf = (set: SiteRow) =>
    data
      .rows('overlay_settings')
      .filter(({ set_id }) => set_id === set.id)
      .sort((a, b) => Number(a.slot) - Number(b.slot));

  /** Answers for the set that the request names. An answer with an error is a refusal. */
  const ofSet =
    (answer: (set: SiteRow, request: Request<{ slot: string }>) => SiteRow) =>
    (request: Request<{ slot: string }>, response: Response): void => {
      // The query wins over the body. Ids are compared as text, since a query holds text where a
      // row may hold a number.
      const named = request.query.setId ?? request.body?.setId;
      const set = data.rows('sets').find(({ id }) => String(id) === String(named));
      const said = set ? answer(set, request) : { error: 'not found', message: 'セットが見つかりません' };
      response.status(said.error ? 400 : 200).json(said);
    };

  /** The slot that is asked for, else the one on stream. */
  const slotIn = (set: SiteRow, slot: unknown) => {
    // Null and undefined both lead to the slot on stream, and to 0 when the set has none noted.
    const wanted = String(slot ?? set.active_overlay_slot ?? 0);
    return slotsOf(set).find((row) => String(row.slot) === wanted);
  };
  const NO_SLOT = { error: 'no slot', message: 'この枠はもうありません' };

  // Reading is lenient: a slot that is gone gives the settings of the one on stream, and if that
  // has no row either, whatever normalizeSetSettings makes of undefined.
  app.get(
    '/api/web/overlay-settings',
    ofSet((set, { query }) => ({
      settings: normalizeSetSettings((slotIn(set, query.slot) ?? slotIn(set, null))?.settings),
    })),
  );
  app.post(
    '/api/web/overlay-settings',
    ofSet((set, { body }) => {
      // Writing is strict: a named slot that is gone is refused, so the edit can't land in another
      // one.
      const row = slotIn(set, body.slot);
      if (!row) return NO_SLOT;
      const settings = normalizeSetSettings(body.settings);
      data.save('overlay_settings', { ...row, settings });
      return { settings };
    }),
  );

  app.get(
    '/api/web/slots',
    ofSet((set) => {
      const streamSlot = Number(set.active_overlay_slot ?? 0);
      const slots = slotsOf(set).map(({ slot, name }) => ({ slot, name, isStreamSlot: slot === streamSlot }));
      return { slots, streamSlot, limit: MOST_SLOTS };
    }),
  );
  app.post(
    '/api/web/slots',
    ofSet((set, request) => {
      // With no gaps, the count is also the next free number: slots 0, 1 and 2 lead to 3. The name
      // gets slot + 1, so that people count from 1.
      const slot = slotsOf(set).length;
      if (slot === MOST_SLOTS) return { error: 'limit', message: `プロファイルは最大${MOST_SLOTS}枠までです` };
      const name = newName(request, 'プロファイル{num}', { num: slot + 1 });
      data.save('overlay_settings', { set_id: set.id, slot, name, settings: {} });
      return { success: true, slot };
    }),
  );
  app.post(
    '/api/web/slots/name',
    ofSet((set, { body }) => {
      const row = slotIn(set, body.slot);
      if (!row) return NO_SLOT;
      data.save('overlay_settings', { ...row, name: body.name });
      return { success: true };
    }),
  );
  app.post(
    '/api/web/slots/stream',
    ofSet((set, { body }) => {
      // Looked up first, so that the set can't be pointed at a slot without a row.
      const row = slotIn(set, body.slot);
      if (!row) return NO_SLOT;
      data.save('sets', { id: set.id, active_overlay_slot: row.slot });
      return { success: true };
    }),
  );
  // A slot is a place in the list: those behind it move up.
  app.delete(
    '/api/web/slots/:slot',
    ofSet((set, { params }) => {
      const rows = slotsOf(set);
      const place = rows.findIndex(({ slot }) => String(slot) === params.slot);
      const last = rows.at(-1);
      if (place === -1 || !last) return NO_SLOT;
      // The contents move while the slot numbers stay. When slot 1 of 0 to 3 is deleted, the
      // contents of 2 are written to 1 and those of 3 to 2, which leaves row 3 over to be removed
      // below. toSpliced works on a copy, so `last` is still the old last row.
      for (const [slot, { name, settings }] of rows.toSpliced(place, 1).entries()) {
        data.save('overlay_settings', { set_id: set.id, slot, name, settings });
      }
      data.remove('overlay_settings', last);
      const streamed = Number(set.active_overlay_slot ?? 0);
      // The stream stays with the same contents: if 3 is on stream and 1 is deleted, it becomes 2,
      // while 0 stays 0. If the deleted slot itself was on stream, slot 0 takes over.
      const next = streamed === place ? 0 : streamed - (streamed > place ? 1 : 0);
      data.save('sets', { id: set.id, active_overlay_slot: next });
      return { success: true };
    }),
  );

  const rankings = (): AccountRankings => {
    // The gift look keeps its plain field names; the other two pass through storedRankLook with
    // their metric and are laid over it.
    const { gift, like, comment } = normalizeRankings(data.account('account_ranking'));
    return { ...gift, ...storedRankLook(like, 'like'), ...storedRankLook(comment, 'comment') };
  };
  app.get('/api/web/account-rankings', (_request, response) => {
    response.json({ settings: rankings() });
  });
  // The handler for the same route in overlay-pages.ts is mounted earlier and passes on with
  // next(). It tells the pages once this answer has finished, so the save has to come before the
  // answer.
  app.put('/api/web/account-rankings', ({ body }, response) => {
    const settings = asRecord(body.settings);
    const looks = {
      gift: rankLookOf(settings, 'gift'),
      like: rankLookOf(settings, 'like'),
      comment: rankLookOf(settings, 'comment'),
    };
    data.saveAccount('account_ranking', { ...normalizeRankings(looks) });
    response.json({ settings: rankings() });
  });
}
