import { signal } from '@preact/signals';
import { useEffect, useState } from 'preact/hooks';
import { place } from '../../../frame/place.ts';
import { streamAddress } from '../../../frame/stream-address.tsx';
import { fillOtherGiftNames, loadGifts } from '../../../rules/gifts/index.ts';
import { Button, CopyField, Empty, Failed, Guarded, Icon, Reading } from '../../../ui/index.ts';
import { clearQueue } from '../records/actions.ts';
import { effects, effectsState, readEffects } from '../records/effect-list.ts';
import { loadLibrary } from '../records/library.ts';
import { newEffect, opened } from '../records/opened.ts';
import { myLayout, showMyLayout } from '../stage/my-layout.ts';
import { Stage } from '../stage/stage.tsx';
import { EffectWindow } from '../window/effect-window.tsx';
import { EffectList } from './effect-list.tsx';
import { ReadySets } from './ready-sets.tsx';

export const isPaneShown = signal(false);

/** What plays over the stream when viewers do something. */
export function EffectsPane() {
  useEffect(() => {
    isPaneShown.value = true;
    void readEffects().then(findGifts);
    void showMyLayout();
    return () => {
      isPaneShown.value = false;
    };
  }, []);
  return (
    <section class="effects">
      <Head />
      <div class={`effects-two ${myLayout.value?.aspect === '16:9' ? 'effects-wide' : ''}`}>
        <Guarded name="マイ画面">
          <Stage />
        </Guarded>
        <div class="effects-side">
          <Side />
        </div>
      </div>
      <EffectWindow />
    </section>
  );
}

/** The cards don't wait for their gifts' pictures. */
async function findGifts() {
  await loadGifts();
  void fillOtherGiftNames((effects.peek() ?? []).map(({ trigger }) => trigger.data));
}

function Head() {
  const address = streamAddress('?view=my');
  return (
    <header class="effects-head">
      <h2>
        <Icon name="film" />
        演出
      </h2>
      {place.isGuest && <p class="field-note">ログインするとマイ画面の URL が出ます。</p>}
      {!place.isGuest && address && (
        <div class="effects-address">
          <span>マイ画面の URL</span>
          <CopyField label="マイ画面の URL" button="コピー" value={address} />
        </div>
      )}
      <Button
        icon="stop"
        title="順番待ちと残りの繰り返しを全部消し、くり返している演出（バトル）を終わらせます（いま流れている1回は最後まで流れます）"
        onPress={clearQueue}
      >
        止める・待ちを消す
      </Button>
    </header>
  );
}

function Side() {
  const [hasSets, setSets] = useState(false);
  const { is } = effectsState.value;
  const all = effects.value ?? [];
  return (
    <>
      <div class="effects-new">
        <Button kind="main" icon="plus" onPress={newEffect}>
          新しい演出
        </Button>
        <Button
          icon="box"
          pressed={hasSets}
          onPress={async () => {
            if (hasSets || (await loadLibrary())) setSets(!hasSets);
          }}
        >
          セットから作る
        </Button>
      </div>
      {hasSets && <ReadySets onMade={() => setSets(false)} />}
      {is === 'failed' ? (
        <Failed text="読み込めませんでした。通信を確認してください。" onRetry={readEffects} />
      ) : is !== 'there' && all.length === 0 ? (
        <Reading />
      ) : all.length === 0 && !opened.value ? (
        <Empty icon="film" text="まだ演出がありません。「＋ 新しい演出」から作れます。" />
      ) : (
        <EffectList effects={all} />
      )}
    </>
  );
}
