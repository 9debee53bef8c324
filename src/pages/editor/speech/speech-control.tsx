import { useRef } from 'preact/hooks';
import { Icon, Menu, usePress } from '../ui/index.ts';
import { SpeechPanel } from './speech-panel.tsx';
import { toggleTtsOn, tts } from './tts.ts';

/** Whether the live is read aloud, changed with one press. The gear leads to the voice. */
export function SpeechControl() {
  const control = useRef<HTMLDivElement>(null);
  const settings = tts.value.value;
  const isOn = settings?.on === true;
  return (
    <div ref={control} class={`speech ${isOn ? 'speech-on' : ''}`}>
      <button
        type="button"
        class="speech-switch"
        title="読み上げ（押すと ON/OFF・歯車で設定）"
        aria-pressed={isOn}
        disabled={!settings}
        onClick={usePress(() => toggleTtsOn())}
      >
        <Icon name={isOn ? 'speaker' : 'mute'} />
        {isOn ? '読み上げ中' : '読み上げ'}
      </button>
      <Menu look="icon" label="読み上げの設定" button={<Icon name="gear" />} owner={control}>
        {(close) => <SpeechPanel close={close} />}
      </Menu>
    </div>
  );
}
