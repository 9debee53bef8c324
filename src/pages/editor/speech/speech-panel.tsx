import { useEffect } from 'preact/hooks';
import type { TtsKind, TtsSettings } from '../../../rules/speech/tts-records.ts';
import {
  Button,
  Chip,
  Failed,
  Icon,
  IconButton,
  type IconName,
  Reading,
  SaveState,
  Select,
  SliderRow,
  Switch,
  TickBox,
} from '../ui/index.ts';
import { EngineState } from './engine-state.tsx';
import { isPanelOpen, message } from './messages.ts';
import { NgWordsField } from './ng-words.tsx';
import { isOn, toggleKind, toggleTtsOn, tts } from './tts.ts';
import { engine, speakers, stopReading, trySample, watchEngine } from './voicevox.ts';

/** What is read, by whom, and how. Everything saves itself. */
export function SpeechPanel({ close }: { close(): void }) {
  useEffect(() => {
    isPanelOpen.value = true;
    const endWatch = watchEngine();
    return () => {
      isPanelOpen.value = false;
      endWatch();
    };
  }, []);
  const settings = tts.value.value;
  return (
    <div class="speech-panel">
      <header>
        <Icon name="speaker" />
        <h2>読み上げ</h2>
        {isOn.value !== null && <Switch bare label="読み上げ" on={isOn.value} onChange={toggleTtsOn} />}
        <IconButton icon="close" label="閉じる" onPress={close} />
      </header>
      {settings ? (
        <Sections settings={settings} />
      ) : tts.hasReadFailed.value ? (
        <Failed text="読み上げの設定を読み込めませんでした。" onRetry={tts.read} />
      ) : (
        <Reading />
      )}
      <footer>
        <Button dense icon="stop" onPress={stopReading}>
          止める・待ちを消す
        </Button>
        {message.value ? <p role="status">{message.value}</p> : <SaveState state={tts.state.value} />}
      </footer>
    </div>
  );
}

const KINDS: Readonly<Record<TtsKind, { icon: IconName; word: string; note?: string; trial: string }>> = {
  comment: { icon: 'comment', word: 'コメント', trial: 'コメントを試し聴き' },
  gift: { icon: 'gift', word: 'ギフト', trial: 'ギフトを試し聴き' },
  follow: { icon: 'user', word: 'フォロー', trial: 'フォローを試し聴き' },
  join: { icon: 'door', word: '入室', note: 'TikTok', trial: '入室を試し聴き' },
};

function Sections({ settings }: { settings: TtsSettings }) {
  const { kinds, rate = 1, pitch = 1, volume = 100 } = settings;
  return (
    <>
      <section>
        <h3>
          読むもの
          <small>
            <Icon name="play" />
            で試し聴き
          </small>
        </h3>
        <ul class="speech-kinds">
          {Object.entries(KINDS).map(([key, { icon, word, note, trial }]) => {
            const kind = key as TtsKind;
            return (
              <li key={kind}>
                <Chip chosen={kinds?.[kind] === true} icon={icon} count={note} onPress={() => toggleKind(kind)}>
                  {word}
                </Chip>
                <IconButton icon="play" label={trial} onPress={() => trySample(kind, settings)} />
              </li>
            );
          })}
        </ul>
      </section>
      <section>
        <h3>声（VOICEVOX）</h3>
        <Voice settings={settings} />
        <EngineState />
      </section>
      <section>
        <h3>声の調子</h3>
        <SliderRow label="速さ" min={0.5} max={3} step={0.1} value={rate} onChange={(rate) => tts.change({ rate })} />
        <SliderRow
          label="高さ"
          min={0.5}
          max={2}
          step={0.1}
          value={pitch}
          onChange={(pitch) => tts.change({ pitch })}
        />
        <SliderRow
          label="音量"
          min={0}
          max={100}
          step={5}
          unit="%"
          value={volume}
          onChange={(volume) => tts.change({ volume })}
        />
      </section>
      <section>
        <h3 data-i18n-key="（コメントの）読み方">読み方</h3>
        <Manner settings={settings} />
      </section>
      <section>
        <NgWordsField />
        <p class="field-note">
          アプリで配信につないでいる間、このパソコンで読みます（OBS の配信画面は黙ります）。
          <br />
          声はパソコン全体の音（デスクトップ音声）として配信に乗ります。
        </p>
      </section>
    </>
  );
}

const LANGUAGES = [
  { value: 'ja', label: '日本語' },
  { value: 'all', label: 'すべて' },
] as const;

function Voice({ settings: { lang, vvSpeaker } }: { settings: TtsSettings }) {
  const canChoose = engine.value?.ready && speakers.value.length > 0;
  const voices = speakers.value.flatMap(({ name, styles }) =>
    styles.map((style) => ({ value: style.id, label: `${name}（${style.name}）`, group: name, isName: true })),
  );
  return (
    <>
      <Select
        label="言葉"
        value={lang || 'ja'}
        options={LANGUAGES}
        onChange={(lang) => tts.change({ lang, voice: '' })}
      />
      {canChoose ? (
        <>
          <Select
            label="声"
            value={vvSpeaker || 0}
            options={voices}
            onChange={(vvSpeaker) => tts.change({ vvSpeaker })}
          />
          <p class="field-note">
            VOICEVOX
            の声で配信するときは、配信の説明欄などに「VOICEVOX:キャラ名」と書く決まりがあります（例：VOICEVOX:四国めたん）
          </p>
        </>
      ) : (
        <p class="field-note">VOICEVOX が使えるようになったら、ここで声を選べます。</p>
      )}
    </>
  );
}

const LENGTHS = [20, 40, 60, 100].map((letters) => ({ value: letters, label: `${letters}文字まで` }));

function Manner({ settings }: { settings: TtsSettings }) {
  return (
    <>
      <Tick settings={settings} field="readName" label="コメントの名前も読む" />
      <Select
        label="長いコメントは"
        value={settings.maxLen ?? 40}
        options={LENGTHS}
        onChange={(maxLen) => tts.change({ maxLen })}
      />
      <Tick settings={settings} field="skipOld" label="流れが速いときは古いものを飛ばす" />
      <Tick settings={settings} field="stripEmoji" label="絵文字を読まない（名前の中も）" />
      <Tick settings={settings} field="stripUrl" label="URL を読まない" />
    </>
  );
}

interface TickProps {
  settings: TtsSettings;
  field: 'readName' | 'skipOld' | 'stripEmoji' | 'stripUrl';
  label: string;
}

function Tick({ settings, field, label }: TickProps) {
  return <TickBox label={label} on={settings[field] === true} onChange={(on) => tts.change({ [field]: on })} />;
}
