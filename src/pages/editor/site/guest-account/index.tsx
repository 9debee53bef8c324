import { PLATFORMS } from '../../../../rules/platforms.ts';
import { registerGuestView, SITES } from '../../account/index.ts';
import { GuideLink } from '../../frame/guide-link.tsx';
import { place, signInFirst } from '../../frame/place.ts';
import { Button } from '../../ui/index.ts';
import { SignInWays } from '../guests/index.tsx';

/** The account panel of somebody who has no account yet: how to get one, and what will stand there. */
export function startGuestAccount(): void {
  if (place.isGuest) registerGuestView(GuestView);
}

function GuestView() {
  return (
    <>
      <section class="account-box guest-account">
        <h3>お試しモード（未ログイン）</h3>
        <p class="account-note">保存にはログインが必要です。</p>
        <SignInWays google="Googleでログイン" />
      </section>
      <section class="account-box">
        <header>
          <h3>配信サイト</h3>
          <GuideLink page="platforms" />
        </header>
        <dl>
          {PLATFORMS.map((site) => (
            <div key={site}>
              <dt>{SITES[site].name}</dt>
              <dd class="guest-site">
                <span class="account-unset">未設定</span>
                <Button dense onPress={() => signInFirst(site)}>
                  ログインして設定
                </Button>
              </dd>
            </div>
          ))}
        </dl>
      </section>
    </>
  );
}
