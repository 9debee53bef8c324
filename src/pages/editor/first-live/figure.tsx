import { useState } from 'preact/hooks';
import { sitePicture } from '../frame/site-page.ts';
import { Window } from '../ui/index.ts';

interface FigureProps {
  path: string;
  /** What is to be seen. */
  title: string;
  caption?: string;
}

/** A picture of the guide, which a press enlarges: a button that is only drawn must not look dead. */
export function Figure({ path, title, caption }: FigureProps) {
  const [is, setIs] = useState<'small' | 'large' | 'broken'>('small');
  const shrink = () => setIs('small');
  if (is === 'broken') return null;
  const picture = <img src={sitePicture(path)} alt={title} loading="lazy" onError={() => setIs('broken')} />;
  return (
    <figure class="guide-figure">
      <button type="button" title="押すと大きく見られます" onClick={() => setIs('large')}>
        {picture}
      </button>
      {caption && <figcaption>{caption}</figcaption>}
      {is === 'large' && (
        <Window wide title={title} onClose={shrink}>
          <button type="button" class="guide-large" title="押すと閉じます" onClick={shrink}>
            {picture}
          </button>
        </Window>
      )}
    </figure>
  );
}
