import { effect, signal } from '@preact/signals';
import { place } from '../../frame/place.ts';
import { isOn, SpeechFoot, SpeechSettings, SpeechSwitch, toggleTtsOn } from '../../live/speech/index.ts';
import { canReadHere, readsByItself, ttsSummary } from '../../live/speech/site/index.ts';
import { Sheet } from '../../ui/index.ts';

const isSheetOpen = signal(false);
/** For guests nobody reads. */
const isReadAloud = () => !place.isGuest && isOn.value === true;

/** What the site's bar and its home ask of the voice. */
export const speechNames = {
  __ttsOn: isReadAloud,
  /** The site asks for it when it draws its home anew, and what stands there besides comes with it. */
  __ttsSummary() {
    queueMicrotask(showAtHome);
    return ttsSummary();
  },
  toggleTtsOn,
  openTtsPanel(show = !isSheetOpen.peek()) {
    isSheetOpen.value = show && canReadHere();
  },
};

export function SpeechSheet() {
  const close = () => {
    isSheetOpen.value = false;
  };
  return (
    isSheetOpen.value && (
      <Sheet title="読み上げ" look="speech-sheet" mark={<SpeechSwitch />} foot={<SpeechFoot />} onClose={close}>
        <div class="speech-panel">
          <SpeechSettings />
        </div>
      </Sheet>
    )
  );
}

/** The site's home has places for it. */
export function followSpeech(): void {
  effect(showAtHome);
}

function showAtHome() {
  const summary = document.getElementById('qvmTtsSum');
  const text = ttsSummary();
  if (summary) summary.textContent = text;
  const toggle = document.getElementById('qvmTtsSw') as HTMLInputElement | null;
  if (toggle) toggle.checked = isReadAloud();

  document.getElementById('qvmTtsIos')?.remove();
  if (!place.inPhoneApp || !isReadAloud() || !readsByItself.value) return;
  const line = document.createElement('small');
  line.id = 'qvmTtsIos';
  line.style.color = 'var(--green)';
  line.textContent = '● この iPhone で読んでいます（アプリを閉じても読みます）';
  document.querySelector('#qvmHero .qvm-ttsrow .tl b')?.after(line);
}
