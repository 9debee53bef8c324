/*
 * Switches between the list of recordings and the editor for one of them, led by the shared
 * clipRec signal. A press on a row stops playback and writes its id there; ClipsView reads the
 * signal while it draws, so the change brings up the editor, and emptying it brings the list back.
 * Both views put the same element id on what names a recording, which lets the focus be handed
 * from one to the other.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Recording, RecordingList } from '../../../../../rules/editor/viewer-records.ts';
import { Empty, goOnAt, Icon, type IconName, isFocusLost } from '../../../ui/index.ts';
import { num } from '../formats.ts';
import { Coin, Figure, Missing } from '../parts.tsx';
import { ClipEditor, recordingId } from './clip-editor.tsx';
import { clipStop } from './playback.ts';
import { RecordingTime } from './recording-time.tsx';
import { clipRec, recordings } from './recordings.ts';
import { Thumbnail } from './thumbnail.tsx';

/** The latest broadcasts to watch again, or the one that clips are being made of. Nothing goes on playing unseen. */
export function ClipsView({ isShown }: { isShown: boolean }) {
  // Hiding the view stops a thumbnail that plays. The editor gets isShown too, and pauses the
  // players in its own frame.
  useLayoutEffect(() => {
    if (!isShown) clipStop();
  }, [isShown]);
  const opened = clipRec.value;
  // The id at the time of the former drawing, kept so that the effect below can tell a switch from
  // any other redraw.
  const last = useRef(opened);
  // What was pressed goes with its view. The keyboard goes on at the same recording in the other one.
  useLayoutEffect(() => {
    // Runs after each drawing, but acts only when the id has changed and the focus is lost. From
    // '' to 'a/1' it looks for the editor's header; from 'a/1' back to '' the opened id is empty,
    // so the one just left names the row's button.
    const left = last.current;
    last.current = opened;
    if (left !== opened && isFocusLost()) goOnAt(document.getElementById(recordingId(opened || left)));
  });
  const data = recordings.shown.value;
  // This return has to stay below the hooks, which must run in the same order at each drawing.
  if (!data) return null;
  // An id that the list doesn't hold finds nothing, and the list is drawn. The key gives another
  // recording a fresh editor and frame, whose size is set up only on mounting.
  const edited = data.recordings.find(({ recording }) => recording === opened);
  return edited ? <ClipEditor key={edited.recording} recording={edited} isShown={isShown} /> : <List data={data} />;
}

function List({ data: { recordings: list, keepDays } }: { data: RecordingList }) {
  return (
    <div class="vw-recordings">
      <section class="vw-panel">
        <h3 class="vw-title">
          録画
          <small>{`新しい順・${keepDays}日で消えます`}</small>
        </h3>
        {list.length === 0 && <Empty icon="film" text="まだ録画がありません。TikTok で配信すると、ここに並びます。" />}
        <ul>
          {list.map((recording) => (
            <Row key={recording.recording} recording={recording} />
          ))}
        </ul>
      </section>
      <section class="vw-panel vw-recordings-about">
        <h3 class="vw-title">録画と切り抜き</h3>
        <ul>
          <li>
            <Icon name="check" />
            <div>
              {`録画を${keepDays}日残す`}
              <small class="vw-below">過ぎた録画は自動で消えます。</small>
            </div>
          </li>
          <li>
            <Icon name="check" />
            <div>
              切り抜きの書き出し
              <small class="vw-below">盛り上がった場面を選んで、縦の動画にして書き出せます。</small>
            </div>
          </li>
        </ul>
      </section>
    </div>
  );
}

/**
 * Each name is also the key under which Row looks up the figure in the recording's stats.
 */
const FIGURES: readonly { name: 'gifts' | 'comments' | 'likes' | 'peak'; icon: IconName; label: string }[] = [
  { name: 'gifts', icon: 'gift', label: 'ギフト' },
  { name: 'comments', icon: 'comment', label: 'コメント' },
  { name: 'likes', icon: 'heart', label: 'いいね' },
  { name: 'peak', icon: 'eye', label: '最大人数' },
];

function Row({ recording }: { recording: Recording }) {
  const { days_left, stats } = recording;
  const { coins } = stats ?? {};
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a key presses the time, and that comes here too.
    <li
      class="vw-recording"
      onClick={() => {
        // Stopped while the row's video is still on the page, since the next line replaces the
        // list.
        clipStop();
        clipRec.value = recording.recording;
        scrollTo(0, 0);
      }}
    >
      <Thumbnail recording={recording} />
      <div class="vw-recording-facts">
        <p>
          <button type="button" id={recordingId(recording.recording)} title="この録画で切り抜きを作る">
            <RecordingTime recording={recording} />
          </button>
          <span class={days_left <= 1 ? 'vw-soon-gone' : undefined}>
            <Icon name="hourglass" />
            {`あと${days_left}日`}
          </span>
        </p>
        <p class="vw-recording-coins">
          <Coin />
          {coins == null ? <Missing /> : <b class="vw-coins">{num(coins)}</b>}
          <small>コイン</small>
        </p>
        <p class="vw-recording-figures">
          {FIGURES.map(({ name, icon, label }) => {
            // Without stats, each figure is shown as missing. A 0 counts as known for gifts,
            // comments and likes, but not for the peak.
            const value = stats?.[name];
            // Nobody at all can't have been there at once.
            const isKnown = value != null && (name !== 'peak' || value > 0);
            return (
              <Figure key={name} icon={icon} label={label}>
                {isKnown ? num(value) : <Missing />}
                <small>{label}</small>
              </Figure>
            );
          })}
        </p>
      </div>
    </li>
  );
}
