/*
 * Frames a preview with its controls: the sound switch, the choice of orientation, and a label
 * that tells whether a test or the sample is showing. The test state lives in test-mode.ts and
 * names one window for the whole page. Each card compares that window with its own iframe's to
 * find out whether it is meant.
 */
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import type { Orientation } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { Button, IconButton, Segments } from '../../../ui/index.ts';
import { previewSound, togglePreviewSound } from './switches.ts';
import { backToSample, previewLoaded, testedPreview } from './test-mode.ts';

interface CardPreviewProps {
  /** "gap": it has none, but others that take its place do. */
  sound?: boolean | 'gap';
  /** Where it can be turned. */
  turn?: { value: Orientation; onChange(orientation: Orientation): unknown } | null;
  /** The frame. */
  children: ComponentChildren;
}

/** An overlay as it looks, and above it how one looks at it. */
export function CardPreview({ sound = false, turn, children }: CardPreviewProps) {
  const box = useRef<HTMLDivElement>(null);
  // Looked up at each call, because the iframe comes and goes with the children. It is null while
  // there is none.
  const page = () => box.current?.querySelector('iframe')?.contentWindow ?? null;
  const tested = testedPreview.value;
  // The null check matters: without a test and without an iframe both sides are null, and the card
  // would claim to be testing.
  const isTested = tested !== null && tested === page();
  // Load events don't bubble, so the iframe's is caught in the capture phase. A reloaded iframe
  // keeps its contentWindow, so without this report the card would go on showing a test that is
  // over.
  return (
    <div ref={box} class="card-preview" onLoadCapture={() => previewLoaded(page())}>
      <header class="card-preview-head">
        {sound === true && <SoundButton />}
        {sound === 'gap' && <span class="card-preview-gap" />}
        {turn && (
          <Segments
            label="プレビューの向き"
            value={turn.value}
            options={[
              { value: 'portrait', label: '縦' },
              { value: 'landscape', label: '横' },
            ]}
            onChange={turn.onChange}
          />
        )}
        <span class="card-preview-mode">{isTested ? 'テスト中' : 'プレビュー'}</span>
        {isTested && (
          <Button dense onPress={() => backToSample(tested)}>
            プレビューに戻す
          </Button>
        )}
      </header>
      {children}
    </div>
  );
}

/** One switch, wherever it stands. */
export function SoundButton() {
  // Reading the shared signal here redraws each of these buttons when one of them is pressed.
  const isOn = previewSound.value;
  return (
    <IconButton
      icon={isOn ? 'sound' : 'mute'}
      pressed={isOn}
      label={
        isOn ? 'プレビューの音を止める（配信の音は変わりません）' : 'プレビューの音を聞く（配信の音は変わりません）'
      }
      onPress={togglePreviewSound}
    />
  );
}
