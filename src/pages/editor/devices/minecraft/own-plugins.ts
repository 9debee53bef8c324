import { signal } from '@preact/signals';
import type { ListedPlugin, OwnPlugins } from '../../../../rules/devices/game-server.ts';
import { type Answer, ask, failureText, LONG_LIMIT_MS, reasonOf } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import { pcToast } from '../../ui/index.ts';

/** The plugins that the streamer has put on the open set's server, beside those of its game. */

const PATH = '/api/mc-server/user-plugins';
const SAID_MS = 8000;

export const ownPlugins = createStore<OwnPlugins>((setId) => ask('GET', `${PATH}?setId=${setId}`));

interface Said {
  kind: 'ok' | 'warn' | 'bad';
  text: string;
}

/** What came of the last press. */
export const said = signal<Said | null>(null);
let timer: ReturnType<typeof setTimeout> | undefined;

function say(news: Said | null) {
  clearTimeout(timer);
  said.value = news;
  if (news) timer = setTimeout(say, SAID_MS, null);
}

type Done<More> = OwnPlugins & More;

export async function addPlugin(jar: File): Promise<void> {
  const setId = ownPlugins.owner.peek();
  const answer = await ask<Done<{ added: Pick<ListedPlugin, 'file' | 'name'> }>>(
    'POST',
    `${PATH}/add?setId=${setId}&name=${encodeURIComponent(jar.name)}`,
    // The browser has types of its own for jars.
    { body: new Blob([jar], { type: 'application/octet-stream' }), limitMs: LONG_LIMIT_MS },
  );
  take(setId, answer, '入れられませんでした', ({ running, added }) =>
    // A running server's list says it in the plugin's own row.
    running
      ? null
      : { kind: 'ok', text: `${added.name || added.file} を入れました。次にサーバーを起動したときから動きます。` },
  );
}

export async function removePlugin(file: string): Promise<void> {
  const setId = ownPlugins.owner.peek();
  const body = { setId: Number(setId), file };
  const answer = await ask<Done<{ pending: boolean }>>('POST', `${PATH}/remove`, { body });
  take(setId, answer, '外せませんでした', ({ pending }) =>
    pending ? { kind: 'warn', text: 'サーバーが使っているので、次に起動するときに外します。' } : null,
  );
}

function take<More>(
  setId: string,
  answer: Answer<Done<More>>,
  failure: string,
  newsOf: (done: Done<More>) => Said | null,
) {
  const isOpen = setId === ownPlugins.owner.peek();
  if (answer.ok) {
    if (!isOpen) return;
    ownPlugins.set(answer.data);
    say(newsOf(answer.data));
    return;
  }
  const text = reasonOf(answer, failureText(answer, failure));
  // Beside another set's plugins it would be taken for theirs.
  if (isOpen) say({ kind: 'bad', text });
  else pcToast(text);
}
