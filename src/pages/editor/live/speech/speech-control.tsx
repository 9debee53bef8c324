import { useRef } from 'preact/hooks';
import { place, signInFirst } from '../../frame/place.ts';
import { Icon, Menu } from '../../ui/index.ts';
import { reader } from './reader.ts';
import { SpeechPanel } from './speech-panel.tsx';
import { isOn, toggleTtsOn } from './tts.ts';

/** Whether the live is read aloud, changed with one press. The gear leads to the voice. */
export function SpeechControl() {
  const control = useRef<HTMLDivElement>(null);
  if (place.isGuest) return <ForGuests />;
  if (!reader.value) return null;
  return (
    <div ref={control} class={`speech ${isOn.value ? 'speech-on' : ''}`}>
      <button
        type="button"
        class="speech-switch"
        title="読み上げ（押すと ON/OFF・歯車で設定）"
        aria-pressed={isOn.value === true}
        disabled={isOn.value === null}
        onClick={() => toggleTtsOn()}
      >
        <Icon name={isOn.value ? 'speaker' : 'mute'} />
        {isOn.value ? '読み上げ中' : '読み上げ'}
      </button>
      <Menu look="icon" label="読み上げの設定" button={<Icon name="gear" />} owner={control}>
        {(close) => <SpeechPanel close={close} />}
      </Menu>
    </div>
  );
}

function ForGuests() {
  return (
    <div class="speech">
      <button
        type="button"
        class="speech-switch"
        title="読み上げ（ログインが必要です）"
        onClick={() => signInFirst('tts')}
      >
        <Icon name="mute" />
        読み上げ
      </button>
    </div>
  );
}
