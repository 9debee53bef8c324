import { attBase, longestVideoMinutes, videoRate, videoSize } from './limits.ts';

interface VideoOptions {
  /** In bytes. */
  room: number;
  /** For what is said when it can't be done. */
  maxMb: number;
  onPercent(percent: number): void;
}

/** The video as a file that fits the room. Fails with words for the streamer. */
export async function attShrinkVideo(file: File, { room, maxMb, onPercent }: VideoOptions): Promise<File> {
  if (file.size <= room) return file;
  const notHere = `この端末では動画を小さくできません（1つ ${maxMb}MB まで）`;
  if (!('VideoEncoder' in window)) throw new Error(notHere);
  // Three quarters of a megabyte, which nobody else needs.
  const media = await import('mediabunny').catch(() => {
    throw new Error(`動画を小さくする準備ができませんでした（1つ ${maxMb}MB まで）`);
  });

  const input = new media.Input({ source: new media.BlobSource(file), formats: media.ALL_FORMATS });
  try {
    const seconds = await input.computeDuration().catch(() => 0);
    const track = seconds > 0 && (await input.getPrimaryVideoTrack().catch(() => null));
    if (!track) throw new Error(`動画を読めませんでした（${file.name}）`);
    const bitrate = videoRate(room, seconds);
    if (!bitrate) throw new Error(`動画は約 ${longestVideoMinutes(room)} 分までです（${file.name}）`);

    const target = new media.BufferTarget();
    const format = new media.Mp4OutputFormat({ fastStart: 'in-memory' });
    const convert = async () => {
      const size = videoSize(await track.getDisplayWidth(), await track.getDisplayHeight());
      const conversion = await media.Conversion.init({
        input,
        output: new media.Output({ format, target }),
        video: { codec: 'avc', bitrate, forceTranscode: true, ...size },
      });
      conversion.onProgress = (part) => onPercent(Math.round(part * 100));
      await conversion.execute();
    };
    await convert().catch((error) => {
      console.warn('[inbox]', error);
      throw new Error(notHere);
    });
    const { buffer } = target;
    if (!buffer || buffer.byteLength >= file.size) return file;
    return new File([buffer], `${attBase(file.name)}.mp4`, { type: 'video/mp4' });
  } finally {
    input.dispose();
  }
}
