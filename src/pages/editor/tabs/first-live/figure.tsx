import { useState } from 'preact/hooks';
import { sitePicture } from '../../frame/site-page.ts';
import { useBroken, Window } from '../../ui/index.ts';

interface FigureProps {
  path: string;
  /** What is to be seen. */
  title: string;
  caption?: string;
}

/** A picture of the guide, which a press enlarges: a button that is only drawn must not look dead. */
export function Figure({ path, title, caption }: FigureProps) {
  const [isLarge, setLarge] = useState(false);
  const address = sitePicture(path);
  const [isBroken, noteBroken] = useBroken(address);
  const shrink = () => setLarge(false);
  if (isBroken) return null;
  const picture = <img src={address} alt={title} loading="lazy" onError={noteBroken} />;
  return (
    <figure class="guide-figure">
      <button type="button" title="押すと大きく見られます" onClick={() => setLarge(true)}>
        {picture}
      </button>
      {caption && <figcaption>{caption}</figcaption>}
      {isLarge && (
        <Window wide title={title} onClose={shrink}>
          <button type="button" class="guide-large" title="押すと閉じます" onClick={shrink}>
            {picture}
          </button>
        </Window>
      )}
    </figure>
  );
}
