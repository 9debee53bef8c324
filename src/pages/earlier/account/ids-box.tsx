/*
 * Lets the streamer edit both ids as drafts laid over the stored profile. Typing, or picking a
 * name from PlayingNames, fills the shared draft; saving hands only that draft to saveIds, and a
 * save or a cancel clears it together with the edit state.
 */
import { batch, signal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { Box } from '../../editor/account/box.tsx';
import { editedBox } from '../../editor/account/drafts.ts';
import { PlayerFound } from '../../editor/account/player-check.tsx';
import { TextField } from '../../editor/ui/index.ts';
import { PlayingNames } from './playing-names.tsx';
import { type Ids, profile, saveIds } from './profile.ts';

const BOX = 'ids';

/** It stays while the panel is closed. An id that isn't here is untouched. */
const typed = signal<Partial<Ids>>({});

/** Both ids, in the account panel. */
export function IdsBox() {
  const { tiktokId, minecraftUsername } = profile.value.value ?? {};
  const [wrong, setWrong] = useState('');
  const [picked, setPicked] = useState('');
  // Merges into the draft, so typing in one field keeps what was typed in the other. An emptied
  // field is kept as '', which ?? doesn't replace with the stored id.
  const type = (ids: Partial<Ids>) => {
    typed.value = { ...typed.value, ...ids };
  };
  // The batch changes both signals in one update, so the fields aren't drawn in between with the
  // draft gone and the box still being edited.
  const close = () => {
    setWrong('');
    setPicked('');
    batch(() => {
      typed.value = {};
      editedBox.value = null;
    });
  };
  return (
    <Box
      name={BOX}
      title="プロフィール"
      values={[
        ['TikTok ID', tiktokId && `@${tiktokId}`],
        ['Minecraft ID', minecraftUsername],
      ]}
      fields={
        <>
          <TextField
            startsFocused={!picked}
            label="TikTok ID"
            placeholder="your_tiktok_id"
            value={typed.value.tiktokId ?? tiktokId ?? ''}
            onChange={(text) => type({ tiktokId: text })}
          />
          <TextField
            key={picked}
            startsFocused={Boolean(picked)}
            label="Minecraft ID"
            placeholder="例: Steve"
            value={typed.value.minecraftUsername ?? minecraftUsername ?? ''}
            onChange={(text) => type({ minecraftUsername: text })}
          />
          {wrong && (
            <p class="account-bad" role="alert">
              {wrong}
            </p>
          )}
        </>
      }
      onSave={async () => {
        // On a failure the draft and the box stay as they are, with the reason below the fields.
        const reason = await saveIds(typed.value);
        if (reason) setWrong(reason);
        else close();
      }}
      onCancel={close}
    >
      <PlayerFound />
      <PlayingNames
        onPick={(name) => {
          // The picked name is also the Minecraft field's key: a new one mounts that field afresh,
          // with the focus on it instead of on the TikTok field.
          type({ minecraftUsername: name });
          setPicked(name);
          editedBox.value = BOX;
        }}
      />
    </Box>
  );
}
