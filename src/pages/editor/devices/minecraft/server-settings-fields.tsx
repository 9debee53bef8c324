import { useState } from 'preact/hooks';
import { Button, Segments, Select, TextField, TickBox } from '../../ui/index.ts';
import {
  MEMORY_CHOICES_MB,
  memoryText,
  saveSeed,
  saveServerSetting,
  serverSettings,
  shownSeed,
  typedMemory,
  typeSeed,
} from './server-settings.ts';

const DIFFICULTIES = [
  { value: 'peaceful', label: 'ピースフル（敵が出ない）' },
  { value: 'easy', label: 'イージー' },
  { value: 'normal', label: 'ノーマル' },
  { value: 'hard', label: 'ハード' },
];
const MEMORIES = MEMORY_CHOICES_MB.map((mb) => ({ value: mb, label: `${memoryText(mb)}GB` }));

export function ServerSettingsFields() {
  const settings = serverSettings.value.value;
  if (!settings) return null;
  const { memoryMb, difficulty, hardcore, levelSeed } = settings;
  const seed = shownSeed(levelSeed);
  return (
    <>
      <h4>メモリ割り当て</h4>
      <Segments
        label="メモリ割り当て"
        value={memoryMb}
        options={MEMORIES}
        onChange={(mb) => saveServerSetting({ memoryMb: mb })}
      />
      <MemoryField mb={memoryMb} />
      <Select
        label="難易度"
        value={difficulty}
        options={DIFFICULTIES}
        onChange={(chosen) => saveServerSetting({ difficulty: chosen })}
      />
      <TickBox on={hardcore} label="ハードコア（復活なし）" onChange={(on) => saveServerSetting({ hardcore: on })} />
      <TextField
        label="シード値（ワールドの地形）"
        placeholder="空＝ランダム"
        value={seed.text}
        onChange={typeSeed}
        onCommit={saveSeed}
        onLeave={saveSeed}
      />
      <p class="game-note">
        ※メモリと難易度は次回のサーバー起動から反映されます。
        <strong>ハードコアとシードは、ワールドを作り直した時（ワールドリセット後）に効きます。</strong>
      </p>
    </>
  );
}

function MemoryField({ mb }: { mb: number }) {
  /** Null while nothing is typed that isn't stored. */
  const [typed, setTyped] = useState<string | null>(null);
  const apply = async () => {
    const wanted = typedMemory(typed ?? '');
    if (wanted !== null && (await saveServerSetting({ memoryMb: wanted }))) setTyped(null);
  };
  return (
    <div class="game-memory">
      <TextField
        bare
        dense
        label="メモリ（GB）"
        placeholder="手入力"
        value={typed ?? memoryText(mb)}
        onChange={setTyped}
        onCommit={apply}
      />
      <span>GB</span>
      <Button dense onPress={apply}>
        適用
      </Button>
    </div>
  );
}
