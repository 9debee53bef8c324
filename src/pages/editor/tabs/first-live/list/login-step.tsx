import { place, signInFirst } from '../../../frame/place.ts';
import { Button } from '../../../ui/index.ts';

export function LoginStep() {
  return (
    place.isGuest && (
      <Button kind="main" onPress={() => signInFirst('login')}>
        ログインする
      </Button>
    )
  );
}
