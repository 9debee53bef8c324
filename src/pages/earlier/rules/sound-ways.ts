import { hearSound, turnSound } from '../../editor/rules/media/player.ts';
import { editSound, nameIn } from '../../editor/rules/media/sound-editing.ts';
import type { SoundWays } from '../../editor/rules/media/sound-ways.ts';
import { appAlert } from '../../editor/ui/index.ts';
import { readFile } from './read-file.ts';

/** A rule keeps the addresses of sounds as they are, and takes files with it to the server. */
export const RULE_SOUNDS: SoundWays = {
  edit(stored, store) {
    const editing = editSound(
      stored,
      store,
      async ({ url }) => ({ ok: true, status: 200, data: url, message: '' }),
      (file) => readFile(file, '音源'),
    );
    // Until the streamer gives it a name, it has that of its address or file.
    let isNamed = Boolean(stored?.name);
    let nameOfFile = '';
    return {
      ...editing,
      change(fields) {
        const { name, typed, volume } = fields;
        isNamed ||= name !== undefined;
        const follows = !isNamed && typed !== undefined;
        editing.change(follows ? { ...fields, name: withoutEnding(nameIn(typed)) || nameOfFile } : fields);
        if (volume !== undefined) turnSound(volume);
      },
      bring(file) {
        nameOfFile = withoutEnding(file.name);
        if (!isNamed) editing.change({ name: nameOfFile });
        editing.bring(file);
      },
    };
  },
  hear: hearOr('再生できませんでした（URL/形式をご確認ください）'),
  hearListed: hearOr('再生できませんでした（音源URLをご確認ください）'),
  ofKept: (url) => `現在: ${withoutEnding(url.split('/').at(-1) ?? '')}`,
  turn: turnSound,
  firstVolume: 70,
};

function hearOr(text: string) {
  return (url: string, volume: number) =>
    hearSound(url, volume, (reason) => {
      // It was ended, by the next one or with the window.
      if (!(reason instanceof DOMException && reason.name === 'AbortError')) void appAlert(text);
    });
}

function withoutEnding(name: string): string {
  return name.replace(/\.[a-z\d]+$/i, '');
}
