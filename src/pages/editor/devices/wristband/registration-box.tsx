import { Button } from '../../ui/index.ts';
import { pavlokBtSettings, pavlokConnect, pavlokForget, pavlokPairNow, wristbandNow } from './wristband.ts';
import { WristbandChoices } from './wristband-panel.tsx';

/** In the account panel: whether Windows knows the wristband. */
export function RegistrationBox() {
  const { state, pair, name, savedName } = wristbandNow.value;
  if (!pair) return null;
  const isBusy = state === 'connecting' || pair === 'pairing' || pair === 'checking';
  const isPaired = pair === 'paired';
  const known = name || savedName;
  const register = () => (savedName && state === 'connected' ? pavlokPairNow() : pavlokConnect());
  return (
    <section class="account-box">
      <header>
        <h3>Pavlok（電気・振動の腕輪）</h3>
      </header>
      <dl>
        <div>
          <dt>Windows の Bluetooth</dt>
          <dd>
            {isPaired ? (
              <span class="account-good" data-i18n-key={known ? undefined : '（Windows に）登録済み'}>
                {known ? `登録済み（${known}）` : '登録済み'}
              </span>
            ) : state === 'connecting' || pair === 'pairing' ? (
              <span class="account-bad">登録しています…</span>
            ) : pair === 'checking' ? (
              <span class="account-bad">確かめています…</span>
            ) : pair === 'failed' ? (
              <span class="panel-bad">登録できませんでした</span>
            ) : (
              '未登録'
            )}
          </dd>
        </div>
      </dl>
      {!isBusy && <WristbandChoices />}
      <div class="panel-buttons">
        {!isPaired && !isBusy && (
          <Button dense onPress={register}>
            Pavlok を登録
          </Button>
        )}
        {pair === 'failed' && (
          <Button dense onPress={pavlokBtSettings}>
            Bluetooth の設定を開く
          </Button>
        )}
        {isPaired && !isBusy && (
          <Button dense kind="quiet" onPress={pavlokForget}>
            別の Pavlok に変える
          </Button>
        )}
      </div>
    </section>
  );
}
