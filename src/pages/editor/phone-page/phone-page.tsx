import { useEffect } from 'preact/hooks';
import { tally } from '../frame/tally.ts';
import { MobileTab, showMobile } from '../mobile/index.ts';
import { PhoneGameScreen, phoneGame } from '../phone-rules/index.ts';
import { Guarded } from '../ui/index.ts';
import { SetSheet } from './set-sheet.tsx';

/** The list of sets and games, or the one that is open. */
export function PhonePage() {
  const game = phoneGame.value;
  const isListShown = game === null;
  useEffect(() => {
    if (isListShown) showMobile();
  }, [isListShown]);
  return (
    <main class="phone-page">
      <div class={`tally tally-${tally.value}`} />
      <Guarded name="モバイル">{game ? <PhoneGameScreen game={game} /> : <MobileTab SetMenu={SetSheet} />}</Guarded>
    </main>
  );
}
