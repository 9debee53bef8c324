import { SITES, SiteLogo } from '../../../account/index.ts';
import { place } from '../../../frame/place.ts';
import { doToggleService } from '../../../live/connection/index.ts';
import { Button } from '../../../ui/index.ts';
import { Figure } from '../figure.tsx';
import { facts, firstSite } from '../guide.ts';
import { mark } from '../progress.ts';

export function ConnectStep() {
  const { isLive, marks } = facts.value;
  const { value: site } = firstSite;
  if (isLive) return marks.includes('connect') && <Button onPress={() => mark('connect', false)}>取り消す</Button>;
  if (!site) return <p>先に上の段で配信サイトを選んでください。</p>;
  return (
    <>
      <div class="guide-connect">
        <Button kind="main" onPress={() => doToggleService(site)}>
          <SiteLogo site={site} />
          {`${SITES[site].name} につなぐ`}
        </Button>
        <p>配信が始まっていないと、つながりません。</p>
      </div>
      {place.onPhone ? (
        <p>
          <strong>ギフトが届くのは、つないでいる間だけです。</strong>
        </p>
      ) : (
        <Figure
          path="/guide/start-connect.webp"
          title="画面の上の「配信に接続」"
          caption="画面の上の「配信に接続」でも同じです。ギフトが届くのは、ここでつないでいる間だけです。"
        />
      )}
      <p>配信の前に準備だけ済ませたいときは、「完了」を押して閉じられます。</p>
    </>
  );
}
