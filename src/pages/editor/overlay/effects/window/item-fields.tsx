/*
 * Shows the settings of one item of the open effect, with the fields that its kind calls for.
 * `ItemFields` picks the component from `FIELDS`, and the kinds share smaller pieces for files,
 * volume, seconds and caption. Those pieces keep no draft of their own: they show what the item
 * holds, or a default, and hand each change to `changeItem` under the item's key. Media take
 * another way: `MediumButtons` passes a chosen file to `uploadInto`, and videos are taken out by
 * `removeVideo`.
 */
import type { ComponentChildren, ComponentType } from 'preact';
import { CAPTION_MAX, type ITEM_KINDS } from '../../../../../rules/matching/effects.ts';
import { isKeyOf } from '../../../../../rules/values.ts';
import { Button, chooseFile, NumberField, Select, SliderRow, TextField, TickBox } from '../../../ui/index.ts';
import { CaptchaSettings } from '../../overlay-cards/index.ts';
import type { EffectItem, MediumKind } from '../records/effect.ts';
import { hasRoomForVideo, removeVideo } from '../records/items.ts';
import { changeItem, isWindowOpen } from '../records/opened.ts';
import { uploadInto } from '../records/uploads.ts';
import { fileName } from '../records/words.ts';

interface ItemFieldsProps {
  item: EffectItem;
  /** Opens the list of ready-made media for it. */
  onLibrary(): unknown;
  /** That list, while it is open. */
  library: ComponentChildren;
}

/**
 * The type asks for an entry for each of `ITEM_KINDS`, so a kind added there doesn't compile until
 * it has its fields here.
 */
const FIELDS: Readonly<Record<(typeof ITEM_KINDS)[number], ComponentType<ItemFieldsProps>>> = {
  video: VideoFields,
  image: ImageFields,
  sound: SoundFields,
  wait: ({ item }) => <Seconds item={item} label="待つ秒数" usual={1} min={0.1} step={0.1} />,
  captcha: ({ item }) => (
    <div class="effect-line">
      <CaptchaSettings card={item.card} leave={leaveWindow} />
    </div>
  ),
};

/** What was changed saves itself. */
async function leaveWindow() {
  // This closes the window only; `opened` isn't touched, so the effect stays the open one.
  isWindowOpen.value = false;
  return true;
}

export function ItemFields(props: ItemFieldsProps) {
  const { kind } = props.item;
  // A stored item can be of a kind that this table lacks. It then gets a note in place of fields,
  // and nothing here changes it.
  const Fields = isKeyOf(FIELDS, kind) ? FIELDS[kind] : null;
  return Fields ? (
    <Fields {...props} />
  ) : (
    <p class="field-note">ここではまだ変えられません。保存しても、そのまま残ります。</p>
  );
}

/**
 * Types and file endings for the file dialog, in the form of an `accept` attribute.
 */
const ACCEPTED: Readonly<Record<MediumKind, string>> = {
  video: 'video/mp4,video/webm,.mp4,.webm',
  image: 'image/png,image/jpeg,image/gif,image/webp',
  sound: 'audio/*,.mp3,.wav,.ogg,.m4a,.webm',
};

interface MediumButtonsProps extends ItemFieldsProps {
  kind: MediumKind;
  /**
   * The words on the button that chooses a file.
   */
  children: ComponentChildren;
}

function MediumButtons({ item, kind, onLibrary, library, children }: MediumButtonsProps) {
  const pick = async () => {
    // Asked before the dialog opens, so that nobody picks a video for which there is no room.
    if (kind === 'video' && !hasRoomForVideo(item)) return;
    const file = await chooseFile(ACCEPTED[kind]);
    // Only key and kind are handed on, not the item, which may have changed by the time the upload
    // ends. Without a chosen file nothing happens.
    if (file) void uploadInto({ key: item.key, kind }, file);
  };
  return (
    <>
      <div class="effect-line">
        <Button dense onPress={pick}>
          {children}
        </Button>
        <Button dense icon="folder" onPress={onLibrary}>
          用意された素材から
        </Button>
      </div>
      {library}
    </>
  );
}

function VideoFields(props: ItemFieldsProps) {
  const { item } = props;
  // `names` runs parallel to `urls`: the name at a place belongs to the video at that place.
  // Videos are also removed by place, since the same address can be listed twice. The defaults are
  // for display and aren't stored until the streamer changes a field.
  const { key, urls = [], names = [], bg = 'normal', scare = false } = item;
  return (
    <>
      {urls.length === 0 && <p class="field-note">動画がまだありません</p>}
      {urls.map((url, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same video can be there twice.
        <div key={`${place} ${url}`} class="effect-file">
          <FileName url={url} name={names[place]} />
          <Button dense kind="quiet" presses="one" onPress={() => removeVideo(item, place)}>
            外す
          </Button>
        </div>
      ))}
      <MediumButtons {...props} kind="video">
        {urls.length > 0 ? '＋ もう1本（ランダムで1本流す）' : '動画を選ぶ（mp4 / webm・50MBまで）'}
      </MediumButtons>
      <Volume item={item} />
      <Select
        label="背景"
        value={bg}
        options={[
          { value: 'normal', label: 'そのまま', textKey: '（動画の背景を）そのまま' },
          { value: 'alpha', label: '透ける WebM' },
          { value: 'green', label: '緑を抜く（グリーンバック）' },
        ]}
        onChange={(value) => changeItem(key, { bg: value })}
      />
      <Caption item={item} />
      <div class="effect-line">
        <TickBox on={scare} label="自分のパソコン画面にも出す" onChange={(isOn) => changeItem(key, { scare: isOn })} />
        <span class="field-note">PCアプリの対応後に動きます</span>
      </div>
    </>
  );
}

function ImageFields(props: ItemFieldsProps) {
  const { item } = props;
  // An image has a single file in `url`, so another choice is worded as a replacement, not as an
  // addition like that of a video.
  return (
    <>
      <File item={item} missing="画像がまだありません" />
      <MediumButtons {...props} kind="image">
        {item.url ? '差し替える' : '画像を選ぶ'}
      </MediumButtons>
      <Seconds item={item} label="出す秒数" usual={3} min={0.5} step={0.5} />
      <Caption item={item} />
    </>
  );
}

function SoundFields(props: ItemFieldsProps) {
  const { item } = props;
  return (
    <>
      <File item={item} missing="音がまだありません" />
      <MediumButtons {...props} kind="sound">
        {item.url ? '差し替える' : '音を選ぶ（mp3 / wav など）'}
      </MediumButtons>
      <Volume item={item} />
    </>
  );
}

function File({ item: { url, name }, missing }: { item: EffectItem; missing: string }) {
  if (!url) return <p class="field-note">{missing}</p>;
  return (
    <p class="effect-file">
      <FileName url={url} name={name} />
    </p>
  );
}

function FileName({ url, name }: { url: string; name: string | undefined }) {
  // Without a name, the first 12 characters of the last part of the address stand in:
  // `1234567890123456.png` is shown as `123456789012…`.
  const text = fileName(url, name);
  return (
    <span title={text} data-no-i18n>
      {text}
    </span>
  );
}

/**
 * The default is for a missing volume only, so a stored 0 stays 0 and the sound stays mute.
 */
function Volume({ item: { key, volume = 100 } }: { item: EffectItem }) {
  return (
    <SliderRow label="音量" min={0} max={100} value={volume} onChange={(value) => changeItem(key, { volume: value })} />
  );
}

interface SecondsProps {
  item: EffectItem;
  /**
   * Shown for a missing value and for 0: an image with `seconds` 0 shows 3.
   */
  label: string;
  /** What the member site takes when nothing is set. */
  usual: number;
  min: number;
  step: number;
}

function Seconds({ item: { key, seconds }, label, usual, min, step }: SecondsProps) {
  return (
    <div class="effect-line">
      <NumberField
        label={label}
        min={min}
        max={600}
        step={step}
        empty={{ value: usual, zero: true }}
        value={seconds || usual}
        onChange={(value) => changeItem(key, { seconds: value })}
      />
      <span>秒</span>
    </div>
  );
}

/**
 * The keys are written into the caption as they stand; the words beside them are only for the
 * buttons.
 */
const PLACEHOLDERS = { '{name}': '名前', '{gift}': 'ギフト名', '{count}': '本数', '{coins}': 'コイン' };

/** The screen fills in who has sent what. */
function Caption({ item: { key, caption = '' } }: { item: EffectItem }) {
  // Typing replaces the whole caption, while a button adds its placeholder at the end, wherever
  // the cursor is: "Thanks " becomes "Thanks {name}".
  const change = (text: string) => changeItem(key, { caption: text });
  return (
    <div class="effect-caption">
      <TextField
        label="文字を重ねる"
        placeholder="空＝文字なし"
        maxLength={CAPTION_MAX}
        value={caption}
        onChange={change}
      />
      <div class="effect-line">
        {Object.entries(PLACEHOLDERS).map(([placeholder, label]) => (
          <Button key={placeholder} dense icon="plus" onPress={() => change(caption + placeholder)}>
            {label}
          </Button>
        ))}
      </div>
    </div>
  );
}
