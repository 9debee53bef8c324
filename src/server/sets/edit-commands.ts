import { textOf } from '../../rules/text.ts';
import { asRecord, numberOr } from '../../rules/values.ts';
import { guard } from '../lib/guard.ts';
import { translated } from '../lib/translated.ts';
import type { Services } from '../services.ts';
import type { PageCommands } from './page-commands.ts';

type Neighbours = Pick<
  Services,
  'actionMedia' | 'config' | 'db' | 'emitters' | 'log' | 'mcPool' | 'overlayPush' | 'setRemoval'
>;

/** How pages other than the editor's change the sets here. What names nothing that is there changes nothing. */
export function editCommands(services: Neighbours): Record<'account' | 'owner', PageCommands> {
  const { db } = services;
  const tellPages = () => services.emitters.emitSettings();
  function tellAll() {
    tellPages();
    services.overlayPush.relayNotify();
  }
  const setNamed = (id: unknown) => db.getActionSetById(idIn(id));
  const rouletteNamed = (id: unknown) => db.getRouletteById(idIn(id));

  return {
    account: {
      createSet({ name }) {
        const id = db.createActionSet(null, name || translated(services.config, '新しいセット'));
        services.mcPool.getManager(id);
        tellPages();
        return id;
      },
      deleteSet({ setId }) {
        guard(services.log, 'app', async () => {
          await services.setRemoval.deleteSet(setId);
          tellPages();
        });
      },
      copySet({ setId }) {
        const copy = setNamed(setId) && db.copyActionSet(idIn(setId));
        if (copy) services.mcPool.getManager(copy, db.getServerSpec(copy));
        tellPages();
      },
      renameSet({ setId, name }) {
        if (textOf(name ?? '').trim()) db.renameActionSet(idIn(setId), null, name);
        tellPages();
      },
      setFavorite({ setId }) {
        db.toggleSetFavorite(idIn(setId));
        tellPages();
      },

      createFlag({ name, color }) {
        const id = db.createFlag(name, color);
        tellPages();
        return id;
      },
      updateFlag({ id, name, color }) {
        db.updateFlag(idIn(id), name, color);
        tellAll();
      },
      reorderFlags({ orderedIds }) {
        if (!Array.isArray(orderedIds)) return;
        db.reorderFlags(orderedIds);
        tellAll();
      },
      deleteFlag({ id }) {
        db.deleteFlag(idIn(id));
        tellAll();
      },

      createRoulette({ setId, name, color }) {
        if (!setNamed(setId)) return undefined;
        const id = db.createRoulette(idIn(setId), name, color);
        tellAll();
        return id;
      },
      updateRoulette({ id, name, color, gifts }) {
        const roulette = rouletteNamed(id);
        if (!roulette) return;
        db.updateRoulette(roulette.id, name, color);
        if (Array.isArray(gifts)) db.setRouletteGifts(roulette.id, gifts);
        tellAll();
      },
      reorderRoulettes({ orderedIds }) {
        if (!Array.isArray(orderedIds)) return;
        db.reorderRoulettes(orderedIds);
        tellAll();
      },
      deleteRoulette({ id }) {
        db.deleteRoulette(idIn(id));
        tellAll();
      },
      setGiftRouletteTag({ rouletteId, giftName, on }) {
        const roulette = rouletteNamed(rouletteId);
        if (!roulette || !giftName) return;
        if (on === true) db.addRouletteGift(roulette.id, giftName);
        else db.removeRouletteGift(roulette.id, giftName);
        tellAll();
      },
    },

    owner: {
      saveAction(payload, { username }) {
        const { actionMedia } = services;
        const action = asRecord(payload.action);
        const audio = asRecord(action.audio);
        const [id, setId] = [action.id, action.setId].map(idIn);
        const set = setNamed(setId);
        if (!id && !set) return;
        const changed = {
          ...action,
          id: id || null,
          setId: set?.id ?? null,
          actionImage: actionMedia.persistActionImage(action.actionImage),
          audio: audio.file ? { ...audio, file: actionMedia.persistAudioFile(audio.file) } : action.audio,
        };
        db.together(() => {
          const saved = db.saveActionV2(null, changed);
          // The copy of a rule that rests must not answer the next gift.
          if (!id && saved && action.enabled === false) db.setActionEnabled(saved, false);
        });
        const name = textOf(action.name || '');
        const rule = `アクション保存「${name || '(名前なし)'}」`;
        const facts = `計${set ? db.getActionsForSet(set.id).length : 0}件・trigger=${textOf(action.triggerType || '?')}`;
        services.log.log('config', `設定変更: セット「${set?.name || '(不明)'}」${rule}（${facts}）`);
        tellAll();
        services.emitters.emitLog(`⚙️ アクション保存 [${username}]: ${name || '（名前なし）'}`, username);
      },
      deleteActionById({ actionId }) {
        db.deleteActionV2(idIn(actionId));
        tellAll();
      },
      reorderActions({ orderedIds }) {
        if (!Array.isArray(orderedIds)) return;
        db.reorderActionsV2(null, orderedIds);
        tellAll();
      },
    },
  };
}

/** 0, which no row has, for what is no whole number. */
function idIn(value: unknown): number {
  const id = numberOr(value, 0);
  return Number.isSafeInteger(id) ? id : 0;
}
