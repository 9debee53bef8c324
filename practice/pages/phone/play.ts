import { editor } from './names.ts';

/**
 * Plays the game of the set in use, else of the latest, on the phone itself, over the page. The editor's previews rest
 * meanwhile.
 */
export async function play(): Promise<void> {
  const answer = await fetch('/api/web/sets');
  const { sets = [] } = answer.ok ? await answer.json() : {};
  const playable = sets.filter(({ webGames }: { webGames?: string[] }) => webGames?.length);
  const set = playable.find(({ active }: { active?: boolean }) => active) ?? playable[0];
  // Without a set the page shows the games to choose from.
  if (!set) return document.querySelector('article')?.scrollIntoView({ behavior: 'smooth' });
  if (!set.active) await fetch(`/api/web/sets/${set.id}/active`, { method: 'POST' });
  const [id] = set.webGames;
  // Several play it, each in a window of their own.
  if (editor.mobileHomeGames().some((game) => game.id === id && game.multi)) return editor.mobileOpen(id);
  const layer = document.createElement('div');
  layer.className = 'phone-play';
  const game = document.createElement('iframe');
  game.src = `/game-frame/${id}/?token=${editor.STUDIO_OT}&set=${set.id}&auto=1`;
  const close = document.createElement('button');
  close.type = 'button';
  close.textContent = '✕ ゲームを閉じる';
  close.onclick = () => {
    layer.remove();
    dispatchEvent(new Event('qvm-play-end'));
  };
  layer.append(game, close);
  dispatchEvent(new Event('qvm-play'));
  document.body.append(layer);
}
