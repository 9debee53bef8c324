import { siteOrigin } from '../boot.ts';
import { place } from '../frame/place.ts';
import { isLoginOld } from '../saving/line.ts';
import { Band, openPage } from '../ui/index.ts';

/** Above every tab: the streamer signs in again without signing out, so that all that is here stays. */
export function OldLoginBand({ maySignIn }: { maySignIn(): Promise<boolean> }) {
  if (!place.inProgram || !isLoginOld.value) return null;
  const signIn = async () => {
    // The site hands the new login to the program, which shows the page anew.
    if (await maySignIn()) openPage(`${siteOrigin()}/auth/app`, 'noopener');
  };
  return (
    <Band
      kind="amber"
      title="ログイン情報が古くなっています。ログインし直してください。"
      text="ブラウザでログイン後、「アプリを開く」の確認が出たら許可してください。"
      action={{ label: 'ログインする', onPress: signIn }}
    />
  );
}
