import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Recording } from '../../../../../rules/editor/viewer-records.ts';
import { Button } from '../../../ui/index.ts';
import { fitClipFrame } from './fit-frame.ts';
import { RecordingTime } from './recording-time.tsx';
import { clipRec, readRecordings } from './recordings.ts';

interface ClipEditorProps {
  recording: Recording;
  /** Unseen, it plays nothing. */
  isShown: boolean;
}

/** The id of what names the recording: its row in the list, or the head of its editor. */
export const recordingId = (recording: string) => `recording-${recording}`;

/** The member site's own page, where scenes are chosen and become a video. It stays as it is until the streamer leaves it. */
export function ClipEditor({ recording, isShown }: ClipEditorProps) {
  const frame = useRef<HTMLIFrameElement>(null);

  useLayoutEffect(() => {
    const { current: shown } = frame;
    const tabs = document.querySelector<HTMLElement>('.vw-tabs');
    if (shown && tabs) return fitClipFrame(shown, tabs);
  }, []);

  useLayoutEffect(() => {
    if (isShown) return;
    for (const player of frame.current?.contentDocument?.querySelectorAll('video, audio') ?? []) {
      (player as HTMLMediaElement).pause();
    }
  }, [isShown]);

  return (
    <section class="vw-clip-editor">
      <header id={recordingId(recording.recording)}>
        <Button
          kind="quiet"
          icon="back"
          onPress={() => {
            clipRec.value = '';
            void readRecordings();
          }}
        >
          録画の一覧へ
        </Button>
        <RecordingTime recording={recording} />
      </header>
      <iframe
        ref={frame}
        title="切り抜き"
        src={`/api/web/clip/?rec=${encodeURIComponent(recording.recording)}&embed=1`}
        allow="autoplay; fullscreen"
      />
    </section>
  );
}
