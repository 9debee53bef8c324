import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Step } from '../../../../rules/records.ts';
import { Icon, NumberField } from '../../ui/index.ts';
import { MOST_SECONDS, type Repeated, type Repeats, stepChipLabels } from './repeats.ts';

interface RepeatChipProps {
  repeats: Repeats;
  step: Step;
  isOpen: boolean;
  /** What it says, the finer text first. */
  labelsOf?: ((repeated: Repeated) => string[]) | undefined;
  onPress(): unknown;
}

/** How often a step runs by itself, and the way to change it. */
export function RepeatChip({ repeats, step, isOpen, labelsOf = stepChipLabels, onPress }: RepeatChipProps) {
  const { count, seconds } = repeats.read(step);
  const texts = labelsOf({ count, seconds });
  return (
    <button
      type="button"
      class={`step-chip ${count > 1 || seconds > 0 ? 'step-chip-used' : ''}`}
      title="回数と間隔（クリックで開閉）"
      aria-expanded={isOpen}
      onClick={onPress}
    >
      <FirstThatFits key={texts.length} texts={texts} />
      <Icon name={isOpen ? 'shut' : 'open'} />
    </button>
  );
}

/** A translation changes how wide a text is after it was drawn. */
function FirstThatFits({ texts }: { texts: readonly string[] }) {
  const box = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const { current } = box;
    if (!current) return;
    const all = Array.from(current.children) as HTMLElement[];
    const fit = () => {
      const shown = all.find((text) => text.offsetWidth <= current.clientWidth) ?? all.at(-1);
      for (const text of all) text.style.visibility = text === shown ? '' : 'hidden';
    };
    const observer = new ResizeObserver(fit);
    for (const text of all) observer.observe(text);
    return () => observer.disconnect();
  }, []);
  return (
    <span ref={box} class="step-chip-text">
      {texts.map((text, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the finer text stands first, whatever it says.
        <span key={index} dir="ltr">
          {text}
        </span>
      ))}
    </span>
  );
}

type RepeatFieldsProps = Pick<RepeatChipProps, 'repeats' | 'step'> & { onChange(step: Step): unknown };

export function RepeatFields({ repeats, step, onChange }: RepeatFieldsProps) {
  const { count, seconds } = repeats.read(step);
  const most = repeats.most(step);
  return (
    <div class="step-repeats">
      <span class="step-word">×</span>
      <NumberField
        bare
        label={`回数（1〜${most}）`}
        min={1}
        max={most}
        value={count}
        onChange={(newCount) => onChange(repeats.withCount(step, newCount))}
      />
      {repeats.withInterval && (
        <>
          <span class="step-word">間隔</span>
          <NumberField
            bare
            label={`1回ごとにあける秒数（0〜${MOST_SECONDS}）`}
            min={0}
            max={MOST_SECONDS}
            step={0.05}
            value={seconds}
            onChange={(newSeconds) => onChange(repeats.withInterval?.(step, newSeconds) ?? step)}
          />
          <span class="step-word">秒</span>
        </>
      )}
    </div>
  );
}
