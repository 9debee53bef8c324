import { asList } from '../../../rules/values.ts';
import { element } from '../shared/page-faces.ts';
import { ask } from '../shared/poll.ts';
import { rankingAddress, show } from './intake.ts';
import { growSample } from './samples.ts';
import { fitScale, keepFitted } from './scale.ts';

declare global {
  interface Window {
    /** The editor's switch for previews that play by themselves. */
    __qvrPvAutoOn?: () => unknown;
  }
}

const STEP_MS = 3000;

/** In the editor. Hidden until it can be drawn in its final size. */
export function startPreview(): void {
  const wrap = element('wrap');
  document.body.classList.add('preview');
  if (wrap) wrap.style.visibility = 'hidden';
  keepFitted();

  const polling = setInterval(pollPreview, STEP_MS);
  let refusals = 0;

  /** Takes the test viewers alone: the look is the one that the editor sends, which isn't saved yet. */
  async function pollPreview(): Promise<void> {
    const answer = await ask(rankingAddress());
    if (answer.kind === 'data') {
      refusals = 0;
      show(asList(answer.data.viewerStats));
    }
    if (answer.kind !== 'refused') return;
    refusals += 1;
    // Another host, which hands the data over by frame messages.
    if (refusals !== 2) return;
    clearInterval(polling);
    console.info(
      '[ranking] /api/overlay/ranking が使えないためプレビューの定期取得を停止しました（データは親からの受け渡しで届きます）',
    );
  }

  pollPreview().then(async () => {
    show();
    // Lays the texts out: only then are their fonts asked for.
    fitScale();
    await document.fonts.ready;
    requestAnimationFrame(() => {
      fitScale();
      if (wrap) wrap.style.visibility = '';
    });
  });

  setInterval(() => {
    if (!document.hidden && previewAutoOn() && growSample()) show();
  }, STEP_MS);
  if (!window.SamplePeople) loadSamplePeople();
}

function loadSamplePeople(): void {
  const script = document.createElement('script');
  script.src = '/sample-people.js';
  script.onload = () => show();
  document.head.append(script);
}

/** The editor's switch, or what it has stored where no editor is around this page. */
function previewAutoOn(): boolean {
  try {
    let frame: Window = window;
    for (let level = 0; level < 4 && frame.parent !== frame; level++) {
      frame = frame.parent;
      if (typeof frame.__qvrPvAutoOn === 'function') return Boolean(frame.__qvrPvAutoOn());
    }
  } catch {
    // A frame of another origin can't be asked.
  }
  try {
    return localStorage.getItem('qvrPreviewAuto') !== 'off';
  } catch {
    return true;
  }
}
