import type { ComponentChildren } from 'preact';
import { Button, chooseFile, TextField } from '../../ui/index.ts';
import { hearSound } from './player.ts';
import type { SoundEditing } from './sound-editing.ts';

interface OwnSoundProps {
  editing: SoundEditing;
  /** What the browser offers to choose from. */
  types: string;
  hear?(url: string, volume: number): unknown;
  /** How the file is doing. */
  children: ComponentChildren;
}

/** A sound from elsewhere: by its address, or as a file. */
export function OwnSound({ editing, types, hear = hearSound, children }: OwnSoundProps) {
  const { typed, volume } = editing.draft.value;
  const url = editing.url.value;
  return (
    <>
      <div class="sound-address">
        <TextField
          label="音源URL（http/https）"
          placeholder="https://example.com/sound.mp3"
          value={typed}
          onChange={(text) => editing.change({ typed: text })}
        />
        <Button icon="play" disabled={!url} onPress={() => hear(url, volume)}>
          試聴
        </Button>
      </div>
      <div class="field">
        <span class="field-label">またはローカルファイル</span>
        <div class="sound-file">
          <Button
            onPress={async () => {
              const file = await chooseFile(types);
              if (file) editing.bring(file);
            }}
          >
            ファイルを選択
          </Button>
          {children}
        </div>
      </div>
    </>
  );
}
