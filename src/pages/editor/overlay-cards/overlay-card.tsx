import type { ComponentChildren } from 'preact';
import { Badge } from '../ui/index.ts';

interface OverlayCardProps {
  title: string;
  /** What viewers see in it. */
  text: string;
  /** Viewers see it now. */
  isShown: boolean;
  preview: ComponentChildren;
  /** What is done with it as a whole, below the preview. */
  actions: ComponentChildren;
  /** The form. */
  children: ComponentChildren;
}

/** One overlay. Its preview stays in view while a long form scrolls. */
export function OverlayCard({ title, text, isShown, preview, actions, children }: OverlayCardProps) {
  return (
    <article class="overlay-card">
      <header class="overlay-card-head">
        <h2>{title}</h2>
        <p>{text}</p>
        {isShown && <Badge>表示中</Badge>}
      </header>
      <div class="overlay-card-preview">
        {preview}
        {actions}
      </div>
      <div class="overlay-card-form">{children}</div>
    </article>
  );
}
