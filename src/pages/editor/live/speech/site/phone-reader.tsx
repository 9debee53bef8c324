import { signal } from '@preact/signals';
import type { TtsKind, TtsSettings } from '../../../../../rules/speech/tts-records.ts';
import { createTtsText } from '../../../../../rules/speech/tts-text.ts';
import { boot } from '../../../boot.ts';
import { Button, Icon, IconButton, Progress, Select, TX } from '../../../ui/index.ts';
import { EngineLine } from '../engine-line.tsx';
import { ttsMsg } from '../messages.ts';
import { isOn, switchStored, tts } from '../tts.ts';
import { createSwitchFollower } from './follow-switch.ts';
import {
  callReader,
  fetchPack,
  hasPack,
  phoneStatus,
  phoneVoice,
  phoneVoices,
  readPacks,
  removePacks,
  watchPacks,
} from './phone-packs.ts';
import { phoneVoiceChoices, phoneVoiceName } from './phone-voices.ts';
import type { SiteReader } from './site-reader.ts';
import { browserReader } from './site-scripts.ts';
import { stopEverywhere } from './stop-everywhere.ts';

const PACK_MB = 60;

/** The phone itself reads, also when the page is closed. Null while nobody knows. */
export const readsByItself = signal<boolean | null>(null);

const follow = createSwitchFollower({
  settled: tts.flush,
  isWanted: () => isOn.peek() === true,
  async start(back) {
    if (!boot.STUDIO_OT) throw new Error('no overlays to read for');
    await callReader('startLive', { token: boot.STUDIO_OT, back });
  },
  stop: () => callReader('stop'),
  onEnd({ isRunning, hasFailed }) {
    readsByItself.value = isRunning;
    if (hasFailed && isOn.peek()) ttsMsg('この iPhone の読み上げを始められませんでした。アプリを開き直してください');
  },
});

/** The app may have been closed since, or the switch been pressed elsewhere. */
export async function bringInLine(): Promise<void> {
  void readPacks();
  try {
    const { running } = await callReader<{ running: boolean }>('getSound');
    if (running === isOn.peek()) readsByItself.value = running;
    else await follow({ isBack: isOn.peek() === true });
  } catch {
    // An app that can't tell how it is reads on as it did. The switch still starts and stops it.
  }
}

const { sample } = createTtsText(Math.random);

async function trySample(kind: TtsKind, settings: TtsSettings) {
  const voice = phoneVoice(settings.vvSpeaker);
  if (!voice || !hasPack(voice)) {
    const name = await browserReader().test(settings, kind);
    const reader = name ? `「${name}」` : TX('iPhone の声');
    ttsMsg(`${reader}で読みました（VOICEVOX の声はまだ入っていません）`);
    return;
  }
  ttsMsg('作っています…');
  try {
    await callReader('vvSay', { text: sample(kind, settings), id: voice.id, rate: Number(settings.rate) || 1 });
    ttsMsg(`${phoneVoiceName(voice)}で読みました`);
  } catch {
    ttsMsg('読めませんでした。もう一度試してください');
  }
}

function Voice({ settings }: { settings: TtsSettings }) {
  const id = settings.vvSpeaker || 0;
  const voices = phoneVoices.value;
  return (
    <section>
      <h3>
        声（VOICEVOX）
        <small>
          <Icon name="play" />
          で試し聴き
        </small>
      </h3>
      <div class="speech-phone-voice">
        <Select
          bare
          label="声"
          value={id}
          options={
            voices
              ? phoneVoiceChoices(voices, phoneStatus.value?.installed ?? [])
              : [{ value: id, label: '読み込み中…' }]
          }
          onChange={(vvSpeaker) => tts.change({ vvSpeaker })}
        />
        <IconButton icon="play" label="この声で試し聴き" onPress={() => trySample('gift', settings)} />
      </div>
      <PackState settings={settings} />
    </section>
  );
}

function PackState({ settings }: { settings: TtsSettings }) {
  const status = phoneStatus.value;
  const voice = phoneVoice(settings.vvSpeaker);
  if (!status || !voice) return <EngineLine>確かめています…</EngineLine>;

  const { downloading, progress, installed, error } = status;
  const voices = phoneVoices.value ?? [];
  if (downloading !== undefined && downloading !== null && downloading !== '') {
    const coming = [voice, ...voices].find(({ file }) => file === Number(downloading));
    const done = `${Math.round(progress * 100)}%（約${Math.round(progress * PACK_MB)} / ${PACK_MB}MB）`;
    return (
      <>
        <Progress part={progress} text={`${coming?.name ?? TX('声')}の声を入れています… ${done}`} />
        <EngineLine>入るまでは iPhone の声で読みます。</EngineLine>
      </>
    );
  }
  if (hasPack(voice)) {
    const names = new Set(voices.filter(({ file }) => installed.includes(file)).map(({ name }) => name));
    return (
      <>
        <EngineLine icon="ok">{`この iPhone に入っています（${[...names].join(TX('・'))}）`}</EngineLine>
        <Button dense onPress={removePacks}>
          入れた声を消す（約60MB あく）
        </Button>
      </>
    );
  }
  return (
    <>
      <EngineLine icon="download">この声はまだ入っていません（約60MB）。入るまでは iPhone の声で読みます。</EngineLine>
      {error && <EngineLine icon="warn">{error}</EngineLine>}
      <Button dense onPress={() => fetchPack(voice)}>
        入れる
      </Button>
      <p class="field-note">Wi-Fi でないときは、携帯の通信（約60MB）を使います。</p>
    </>
  );
}

function Note() {
  return (
    <p class="field-note">
      読み上げを ON にしている間、この iPhone が読みます（アプリを閉じても・画面を消しても読みます）。
      <br />
      パソコンで読んでいるときは、iPhone は黙ります（声が二重にならない）。
      <br />
      VOICEVOX の声で配信するときは、説明欄などに「VOICEVOX:ずんだもん」のように書く決まりがあります。
    </p>
  );
}

/** The phone's app reads. As long as the chosen voice isn't there, the phone's own stands in for it. */
export const phoneReader: SiteReader = {
  Voice,
  Note,
  voiceName({ vvSpeaker }) {
    const voice = phoneVoice(vvSpeaker);
    return voice ? phoneVoiceName(voice) : 'VOICEVOX';
  },
  watch: watchPacks,
  async switchTo(on) {
    const storing = switchStored(on);
    if (!storing) return;
    // To fall silent the phone waits for nothing.
    if (on) await storing;
    await follow();
  },
  trySample,
  stop: stopEverywhere,
};
