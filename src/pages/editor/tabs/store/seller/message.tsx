import { Progress } from '../../../ui/index.ts';
import { message } from './form.ts';

/** How far the upload is, or what became of the last press. */
export function MessageLine() {
  if (!message.value) return null;
  const { text, kind, percent } = message.value;
  return (
    <div class="store-news" role="status">
      {percent === undefined ? (
        <p class={`store-message store-${kind}`}>{text}</p>
      ) : (
        <Progress part={percent / 100} text={text} />
      )}
    </div>
  );
}
