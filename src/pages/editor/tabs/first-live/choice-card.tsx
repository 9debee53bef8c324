import type { ComponentChildren } from 'preact';
import { Icon, type IconName } from '../../ui/index.ts';

interface ChoiceCardProps {
  label: string;
  /** How much there is to choose from. */
  count?: string | false;
  text: string;
  icon: IconName;
  /** Of those of which one is chosen. */
  chosen?: boolean;
  disabled?: boolean;
  onPress(): unknown;
  /** Its picture, or several. */
  children?: ComponentChildren;
}

/** One of two ways to go on. */
export function ChoiceCard({ label, count, text, icon, chosen, disabled, onPress, children }: ChoiceCardProps) {
  return (
    <button type="button" class="guide-choice" aria-pressed={chosen} disabled={disabled} onClick={onPress}>
      {children && <span class="guide-choice-view">{children}</span>}
      <strong>
        <Icon name={icon} />
        {label}
        {count && <small>{count}</small>}
      </strong>
      <span>{text}</span>
    </button>
  );
}
