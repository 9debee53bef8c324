/*
 * Draws a recording's still picture from its own video and hands that same video element to the
 * shared playback when pressed. The address is set late, as the element nears the screen, and is
 * passed along so that stopping can put it back.
 */
import { useEffect, useRef, useState } from 'preact/hooks';
import type { Recording } from '../../../../../rules/editor/viewer-records.ts';
import { Icon } from '../../../ui/index.ts';
import { clipPlay, clipStop, isPlaying } from './playback.ts';
import { clLen, thumbnailAddress } from './recording-facts.ts';

/** The video is fetched only when it comes near, and of it only what one picture needs. */
const NEAR = '200px';

/** A picture of the recording, which plays its gift scenes when it is pressed. What it plays is not drawn here. */
export function Thumbnail({ recording: facts }: { recording: Recording }) {
  const { recording, stats } = facts;
  const picture = useRef<HTMLVideoElement>(null);
  const [isLoaded, setLoaded] = useState(false);
  const address = thumbnailAddress(facts);

  useEffect(() => {
    const { current: video } = picture;
    if (!video) return;
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry?.isIntersecting) return;
        observer.disconnect();
        // A press may have given the video its address already; setting it again would cut off
        // what plays.
        if (!video.src) Object.assign(video, { preload: 'metadata', src: address });
      },
      { rootMargin: NEAR },
    );
    observer.observe(video);
    return () => observer.disconnect();
  }, [address]);

  // Runs when the thumbnail goes away or gets another recording. It asks first whether this one
  // plays, since clipStop would end the playback of any other row as well.
  useEffect(
    () => () => {
      if (isPlaying(recording)) clipStop();
    },
    [recording],
  );

  return (
    <button
      type="button"
      class="vw-thumbnail"
      aria-label="ギフトの場面を順に再生"
      title="ギフトの場面を順に再生"
      aria-pressed={isPlaying(recording)}
      onClick={(event) => {
        // The row around this button opens the editor on a click, so the press must not reach it.
        event.stopPropagation();
        if (picture.current) void clipPlay({ recording, video: picture.current, thumbnail: address });
      }}
    >
      <video
        ref={picture}
        class={isLoaded ? 'vw-loaded' : undefined}
        muted
        playsInline
        preload="none"
        onLoadedData={() => setLoaded(true)}
      />
      <span class="vw-play">
        <Icon name={isPlaying(recording) ? 'stop' : 'play'} filled />
      </span>
      {Boolean(stats?.span_min) && <span class="vw-length">{clLen(stats?.span_min ?? 0)}</span>}
    </button>
  );
}
