/*
 * Draws the fields of a work's form that take files: photos, the zip and a video. Whether files
 * are chosen with a button or dropped on a DropArea, they go to the same functions of files.ts,
 * which put what they accept into workForm, and the fields are drawn again from that signal.
 */
import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { chooseFile, chooseFiles, Icon, IconButton } from '../../../ui/index.ts';
import { addPhotos, clock, removePhoto, setVideo, setZip, sizeText } from './files.ts';
import { enter, isUploading, workForm } from './form.ts';
import { MOST_PHOTOS, PHOTO_TYPES } from './photos.ts';

/** The pictures in the store. */
export function PhotoField() {
  // The first photo is captioned as the list's picture, so when it is removed the next one moves
  // up into that role.
  const { photos } = workForm.value;
  return (
    <div class="field">
      <span class="field-label">写真（5枚まで・16:9）</span>
      <DropArea onFiles={addPhotos}>
        <div class="store-photos">
          {photos.map((photo, index) => (
            <figure key={photo.preview}>
              <img src={photo.preview} alt="" />
              {index === 0 && <figcaption>一覧の絵</figcaption>}
              <IconButton icon="close" label="写真を外す" onPress={() => removePhoto(photo)} />
            </figure>
          ))}
          {photos.length < MOST_PHOTOS && (
            <button
              type="button"
              class="store-add"
              onClick={async () => addPhotos(await chooseFiles(PHOTO_TYPES.join()))}
            >
              <Icon name="plus" />
              写真を足す
            </button>
          )}
        </div>
      </DropArea>
    </div>
  );
}

/** The work itself, and a film of it. */
export function FileFields() {
  const { zip, video, kind } = workForm.value;
  const inside = kind === 'exe' ? '起動する .exe を入れる' : 'いちばん上に index.html';
  // A null from the chooser becomes undefined, which setZip and setVideo ignore, so a file chosen
  // earlier stays in the form.
  const chooseZip = async () => setZip((await chooseFile('.zip,application/zip')) ?? undefined);
  const chooseVideo = async () => setVideo((await chooseFile('.mp4,video/mp4')) ?? undefined);
  return (
    <div class="store-files">
      <DropArea onFiles={([file]) => setZip(file)}>
        <button type="button" class="store-add" onClick={chooseZip}>
          <strong>作品の zip</strong>
          {zip ? (
            <span data-no-i18n>{`${zip.name}（${sizeText(zip.size)}）`}</span>
          ) : (
            <span>{`ここに置く・300MB まで・${inside}`}</span>
          )}
        </button>
      </DropArea>
      <DropArea onFiles={([file]) => setVideo(file)}>
        <button type="button" class="store-add" onClick={chooseVideo}>
          <strong>紹介の動画（あれば）</strong>
          {video ? (
            <span data-no-i18n>{`${video.file.name}（${sizeText(video.file.size)}）・${clock(video.seconds)}`}</span>
          ) : (
            <span>ここに置く・mp4・3分・500MB まで</span>
          )}
        </button>
        {video && <IconButton icon="close" label="動画を外す" onPress={() => enter({ video: null })} />}
      </DropArea>
    </div>
  );
}

interface DropAreaProps {
  /**
   * Gets all the dropped files at once. The zip and video fields take the first and drop the rest,
   * while addPhotos goes through them in order. The result isn't awaited.
   */
  onFiles(files: readonly File[]): unknown;
  children: ComponentChildren;
}

function DropArea({ onFiles, children }: DropAreaProps) {
  const [isAbove, setAbove] = useState(false);
  // Refuses during an upload, and refuses dragged text or links, whose types don't include
  // 'Files'.
  const takes = (event: DragEvent) => !isUploading.peek() && event.dataTransfer?.types.includes('Files');
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whoever has no mouse chooses the files with the button inside.
    <div
      class="store-drop"
      data-dropping={isAbove || undefined}
      onDragOver={(event) => {
        if (!takes(event)) return;
        // Without this the browser allows no drop here, and onDrop would not be called.
        event.preventDefault();
        setAbove(true);
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // The event also comes when the pointer moves onto a child, such as the button inside. The
        // mark goes only if the pointer has really left the area, or the window, where
        // relatedTarget is null.
        if (!(relatedTarget instanceof Node) || !currentTarget.contains(relatedTarget)) setAbove(false);
      }}
      onDrop={(event) => {
        // Comes before the check because a drop brings no dragleave: if an upload began during the
        // drag, the mark would otherwise stay.
        setAbove(false);
        if (!takes(event)) return;
        // Keeps the browser from opening the dropped file itself.
        event.preventDefault();
        onFiles([...(event.dataTransfer?.files ?? [])]);
      }}
    >
      {children}
    </div>
  );
}
