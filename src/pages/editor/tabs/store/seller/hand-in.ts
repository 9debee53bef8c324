import { askStore } from '../request.ts';
import { mine, readMine } from '../store-list.ts';
import { complain, emptyForm, running, say, showMessage, type WorkForm, workForm } from './form.ts';
import { uploadWork } from './upload.ts';

/** Uploads the work as it stands in the form. The streamer can do something else meanwhile. `price`: in yen. */
export async function handIn(price: number): Promise<void> {
  if (running.peek()) return;
  const form = workForm.peek();
  const { photos, zip, video } = form;
  if (photos.length === 0 || !zip) return complain('写真を1枚以上と作品の zip を選んでください');
  const { limits, works: before = [] } = mine.peek() ?? {};
  if (limits?.zip && zip.size > limits.zip) return complain('zip は 300MB までです');

  running.value = 'upload';
  showMessage();
  try {
    const parts = {
      start: startOf(form, zip, price),
      photos: photos.map(({ file }) => file),
      zip,
      video: video?.file ?? null,
      async isThere() {
        await readMine();
        const added = (mine.peek()?.works ?? []).filter(({ id }) => !before.some((work) => work.id === id));
        return added.some(({ status }) => status === 'waiting' || status === 'ok');
      },
    };
    const { isTaken, text } = await uploadWork(parts, askStore, (news) => say({ ...news, kind: 'neutral' }));
    if (isTaken) emptyForm();
    say({ text, kind: isTaken ? 'good' : 'bad' });
  } finally {
    running.value = null;
    void readMine();
  }
}

function startOf({ kind, pay, title, description, platforms, ...form }: WorkForm, zip: File, price: number) {
  const { fix, video, rights, terms } = form;
  // Buyers have it at its own price, whatever the form showed before.
  const own = fix?.isLocked && mine.peek()?.works.find(({ id }) => id === fix.id);
  return {
    kind,
    title,
    description,
    price: pay === 'free' ? 0 : price,
    plan: pay === 'month' ? 'month' : 'once',
    ...(own && { kind: own.kind, price: own.price, plan: own.plan }),
    platforms,
    size: zip.size,
    videoSize: video?.file.size ?? 0,
    agreeRights: rights,
    agreeTerms: terms,
    ...(fix && { [fix.mode]: fix.id }),
  };
}
