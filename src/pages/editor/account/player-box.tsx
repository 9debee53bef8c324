import { TextField } from '../ui/index.ts';
import { Box } from './box.tsx';
import { closePlayer, playerDraft } from './drafts.ts';
import { PlayerFound } from './player-check.tsx';
import { profile } from './profile.ts';
import { savePlayer } from './save.ts';

/** The name in the game, at which commands aim. */
export function PlayerBox() {
  const stored = profile.value.value?.minecraftUsername;
  return (
    <Box
      name="player"
      title="Minecraft"
      guide="minecraft-id"
      values={[['プレイヤー名', stored]]}
      onSave={savePlayer}
      onCancel={closePlayer}
      fields={
        <TextField
          startsFocused
          label="プレイヤー名"
          placeholder="例: Steve"
          value={playerDraft.value ?? stored ?? ''}
          onChange={(name) => {
            playerDraft.value = name;
          }}
          onCommit={savePlayer}
        />
      }
    >
      <PlayerFound />
    </Box>
  );
}
