import type { ComponentChildren } from 'preact';
import { Icon, type IconName } from '../../ui/index.ts';

interface EngineLineProps {
  icon?: IconName;
  busy?: boolean;
  children: ComponentChildren;
}

/** How it stands with the voice. */
export function EngineLine({ icon, busy = false, children }: EngineLineProps) {
  return (
    <p class={`speech-engine ${icon ? `speech-engine-${icon}` : ''}`}>
      {busy && <span class="ring" />}
      {icon && <Icon name={icon} />}
      <span>{children}</span>
    </p>
  );
}
