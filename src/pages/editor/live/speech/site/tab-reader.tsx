import { signal } from '@preact/signals';
import type { TtsKind, TtsSettings } from '../../../../../rules/speech/tts-records.ts';
import { place } from '../../../frame/place.ts';
import { Select, TickBox, TX } from '../../../ui/index.ts';
import { LanguageSelect } from '../language-select.tsx';
import { ttsMsg } from '../messages.ts';
import { switchStored, tts } from '../tts.ts';
import type { SiteReader } from './site-reader.ts';
import { browserReader, type SoundTab, soundTab } from './site-scripts.ts';
import { stopEverywhere } from './stop-everywhere.ts';
import { languageOf, voiceChoices } from './voices.ts';

const LOOK_MS = 1000;

/** The site's scripts don't say when something has changed with them. */
const looks = signal(0);
const lookAgain = () => {
  looks.value += 1;
};
/** The browser tells of its voices some time after the page has loaded. */
export function followVoices(): void {
  globalThis.speechSynthesis?.addEventListener('voiceschanged', lookAgain);
}

const voiceName = (settings: TtsSettings) => {
  looks.value;
  return browserReader().pickVoice(settings)?.name || TX('この端末の声');
};

function Voice({ settings }: { settings: TtsSettings }) {
  looks.value;
  const voices = browserReader().voices();
  const choices = voiceChoices(voices, (voice) => browserReader().voiceRank(voice), settings);
  const isHere = choices.some(({ value }) => value === settings.voice);
  return (
    <section>
      <h3>声</h3>
      <LanguageSelect settings={settings} ofVoices={voices.map(languageOf)} />
      <Select
        label="声"
        value={isHere ? (settings.voice ?? '') : ''}
        options={choices}
        onChange={(voice) => tts.change({ voice })}
      />
    </section>
  );
}

function Note({ settings }: { settings: TtsSettings }) {
  looks.value;
  const sound = soundTab();
  const read = (reads: boolean) => {
    browserReader().setReadHere(reads);
    lookAgain();
  };
  return (
    <>
      {!place.onPhone && !sound && <TickBox label="このタブで読む" on={browserReader().readHere()} onChange={read} />}
      <p class="field-note">{whoReads(voiceName(settings), sound)}</p>
      {!place.onPhone && (
        <p class="field-note">
          {sound && 'OBS の配信画面では読みません。'}
          {sound && <br />}
          PC アプリなら VOICEVOX（ずんだもん など）の声で読めます。
        </p>
      )}
      <p class="field-note">声はパソコン全体の音（デスクトップ音声）として配信に乗ります。</p>
    </>
  );
}

function whoReads(voice: string, sound: SoundTab | undefined): string {
  if (place.onPhone) {
    return '声は、配信で映している画面（カメラ配信）から出ます。iPhone は最初に1回画面を押すと読み始めます。';
  }
  if (!sound) {
    return browserReader().readHere()
      ? `いまこのタブで読んでいます＝${voice}。このタブを閉じると、OBS の配信画面から読みます（OBS の中のブラウザに入っている声）。`
      : '読むのは OBS に貼った配信画面です。Edge・Chrome の自然な声で読ませたいときは「このタブで読む」を ON にして、このタブを開いたままにしてください。';
  }
  if (!sound.ready()) return '準備しています。';
  if (sound.appLive()) return 'アプリで配信している間は、アプリが読みます。';
  if (sound.canPlay()) return `このタブで読んでいます＝${voice}。`;
  const elsewhere = { iphone: 'iPhone', cam: 'スマホ（カメラ配信）' }[sound.holder()];
  return elsewhere
    ? `${TX(elsewhere)}で読んでいます（音を鳴らす機械は1台）。`
    : '別のタブで読んでいます（後から開いたタブが読みます）。';
}

/** A tab of the browser reads, with the voices that the browser has. */
export const tabReader: SiteReader = {
  Voice,
  Note,
  voiceName,
  watch() {
    const timer = setInterval(lookAgain, LOOK_MS);
    return () => clearInterval(timer);
  },
  switchTo: switchStored,
  async trySample(kind: TtsKind, settings: TtsSettings) {
    const name = await browserReader().test(settings, kind);
    ttsMsg(name ? `「${name}」で読みました` : 'この端末の声で読みました');
  },
  stop: stopEverywhere,
};
