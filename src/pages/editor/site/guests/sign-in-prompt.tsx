import { place, type SignInReason } from '../../frame/place.ts';
import { Button, Icon, Modal } from '../../ui/index.ts';
import { wordsFor } from './reasons.ts';
import { SignInWays } from './sign-in-ways.tsx';

/** There is one prompt at a time. Ids that are made up could be those of the page, which is drawn apart from it. */
const TITLE = 'guest-title';

/** It is asked once, and only a press says no. */
function keepOpen(event: KeyboardEvent) {
  if (event.key !== 'Escape') return;
  event.preventDefault();
  event.stopPropagation();
}

/** Why an account is needed, that nothing is lost, and the ways in. */
export function SignInPrompt({ reason, onClose }: { reason: SignInReason; onClose(): void }) {
  const { title, text, button, icon, color } = wordsFor(reason);
  // On a phone it lies along the lower edge, under the thumb.
  const isSheet = place.onPhone || matchMedia('(max-width: 640px)').matches;
  return (
    <Modal look={`guest ${isSheet ? 'guest-sheet' : ''}`} labelledby={TITLE} onKey={keepOpen} onClose={onClose}>
      <span class="guest-tile" style={{ color }}>
        <Icon name={icon} />
      </span>
      <h2 id={TITLE}>{title}</h2>
      <p>
        {text}
        <br />
        無料で、すぐに始められます。
      </p>
      <p class="guest-kept">
        <Icon name="check" />
        いま作ったセットやオーバーレイは、そのままあなたのアカウントに引き継がれます。
      </p>
      <SignInWays google={button} />
      <Button kind="quiet" onPress={onClose}>
        あとで（このまま試す）
      </Button>
    </Modal>
  );
}
