import { useEffect } from 'preact/hooks';
import type { TtsKind, TtsSettings } from '../../../../rules/speech/tts-records.ts';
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
} from '../../ui/index.ts';
import { isPanelOpen, message } from './messages.ts';
import { NgWordsField } from './ng-words.tsx';
import { reader } from './reader.ts';
import { isOn, toggleKind, toggleTtsOn, tts, ttsSettings } from './tts.ts';

/** Below the control in the header. */
export function SpeechPanel({ close }: { close(): void }) {
  return (
    <div class="speech-panel">
      <header>
        <Icon name="speaker" />
        <h2>読み上げ</h2>
        <SpeechSwitch />
        <IconButton icon="close" label="閉じる" onPress={close} />
      </header>
      <SpeechSettings />
      <footer>
        <SpeechFoot />
      </footer>
    </div>
  );
}

export function SpeechSwitch() {
  return isOn.value !== null && <Switch bare label="読み上げ" on={isOn.value} onChange={toggleTtsOn} />;
}

/** What is read, by whom, and how. Everything saves itself. */
export function SpeechSettings() {
  useEffect(() => {
    isPanelOpen.value = true;
    const endWatch = reader.peek()?.watch();
    return () => {
      isPanelOpen.value = false;
      endWatch?.();
    };
  }, []);
  const settings = ttsSettings.value;
  if (settings) return <Sections settings={settings} />;
  return tts.hasReadFailed.value ? (
    <Failed text="読み上げの設定を読み込めませんでした。" onRetry={tts.read} />
  ) : (
    <Reading />
  );
}

export function SpeechFoot() {
  return (
    <>
      <Button dense icon="stop" onPress={() => reader.peek()?.stop()}>
        止める・待ちを消す
      </Button>
      {message.value ? <p role="status">{message.value}</p> : <SaveState state={tts.state.value} />}
    </>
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
  const { Voice, Note } = reader.value ?? {};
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
                <IconButton icon="play" label={trial} onPress={() => reader.peek()?.trySample(kind, settings)} />
              </li>
            );
          })}
        </ul>
      </section>
      {Voice && <Voice settings={settings} />}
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
        {Note && <Note settings={settings} />}
      </section>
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
