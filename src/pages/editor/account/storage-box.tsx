import { useEffect } from 'preact/hooks';
import { ask } from '../saving/request.ts';
import { createStore } from '../saving/store.ts';
import { Icon } from '../ui/index.ts';
import { type StorageUse, sizeText, storageMeter } from './storage-size.ts';

const storage = createStore<StorageUse>(() => ask('GET', '/api/web/storage'));

/** Read each time that the panel opens. */
export function StorageBox() {
  useEffect(() => {
    void storage.read();
  }, []);
  const { value: use } = storage.value;
  const meter = use && storage.state.value.is !== 'failed' && storageMeter(use);
  if (!meter) return null;
  const { usedBytes = 0, quotaBytes = 0, byKind } = use;
  const { image = 0, audio = 0, video = 0 } = byKind ?? {};
  return (
    <section class="account-box account-storage">
      <header>
        <h3>素材の保存容量</h3>
      </header>
      <progress class={`storage-${meter.level}`} max={100} value={meter.shown} aria-label="素材の保存容量" />
      <p>
        <strong>{sizeText(usedBytes)}</strong>
        <span>{` / ${sizeText(quotaBytes)}（${meter.percent}%）`}</span>
      </p>
      <p class="account-note">{`画像 ${sizeText(image)} ・ 音 ${sizeText(audio)} ・ 動画 ${sizeText(video)}`}</p>
      {meter.level !== 'fine' && (
        <p class="account-bad">
          <Icon name="warn" />
          使っていない素材を消すと空きが戻ります。
        </p>
      )}
    </section>
  );
}
