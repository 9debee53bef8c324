import { Failed, Reading } from '../../../ui/index.ts';
import { mineState, readMine, storeList } from '../store-list.ts';

/** In place of what the member sells, as long as nobody knows it. */
export function MineState() {
  if (!storeList.value.signedIn) return <p>ログインすると作品を出せます</p>;
  return mineState.value.is === 'failed' ? (
    <Failed text="読み込めませんでした。通信を確認してください。" onRetry={readMine} />
  ) : (
    <Reading text="読み込んでいます…" />
  );
}
