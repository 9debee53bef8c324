import { element } from '../shared/page-faces.ts';
import { state } from './state.ts';

const TURN_MS = 600;

let running: Animation[] = [];

/**
 * The change from one page to the next where both lie in one place. It belongs to the turn and not to the pages'
 * style, so that a list that is drawn anew just stands there.
 */
export function animateTurn(leaving: HTMLElement, coming: HTMLElement, tallest: number): void {
  endTurn();
  const steps = stepsOf(state.curTransition, tallest);
  if (!steps) return;
  const timing = { duration: TURN_MS, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' };
  const exit = leaving.animate(steps.leaving, timing);
  running = [exit, coming.animate(steps.coming, timing)];
  leaving.classList.add('leaving');
  exit.onfinish = endTurn;
}

/** At once: the light of a roulette can't run over pages that move. */
export function endTurn(): void {
  for (const animation of running) animation.cancel();
  running = [];
  element('track')?.querySelector('.leaving')?.classList.remove('leaving');
}

function stepsOf(transition: string, height: number): Record<'leaving' | 'coming', Keyframe[]> | null {
  // The two are never half transparent at the same time, or the game would shine through.
  const out = (transform: string) => [
    { opacity: 1, transform: 'none' },
    { opacity: 1, offset: 0.4 },
    { opacity: 0, transform },
  ];
  const into = (transform: string) => [
    { opacity: 0, transform },
    { opacity: 1, transform: 'none' },
  ];
  const flat = 'perspective(1500px) rotateX(0)';
  switch (transition) {
    case 'fade':
      return { leaving: out('none'), coming: into('none') };
    case 'slide-up':
      return {
        leaving: [{ transform: 'none' }, { transform: `translateY(-${height}px)` }],
        coming: [{ transform: `translateY(${height}px)` }, { transform: 'none' }],
      };
    case 'slide-fade':
      return { leaving: out('translateX(-12%)'), coming: into('translateX(12%)') };
    case 'zoom':
      return { leaving: out('scale(1.12)'), coming: into('scale(0.85)') };
    case 'flip':
      // One after the other, each seen from its edge in the middle.
      return {
        leaving: [
          { transform: flat },
          { transform: 'perspective(1500px) rotateX(-90deg)', offset: 0.5 },
          { transform: 'perspective(1500px) rotateX(-90deg)' },
        ],
        coming: [
          { transform: 'perspective(1500px) rotateX(90deg)' },
          { transform: 'perspective(1500px) rotateX(90deg)', offset: 0.5 },
          { transform: flat },
        ],
      };
    default:
      return null;
  }
}
