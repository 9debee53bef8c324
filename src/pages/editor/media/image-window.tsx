import { useEffect } from 'preact/hooks';
import { currentSetId, sets } from '../sets/index.ts';
import { Empty, Failed, Picture, Reading, Window } from '../ui/index.ts';
import { imagePicker } from './choose-image.ts';
import { imageGroups, imagesState, loadImages, type StockImage, stockImages } from './images.ts';

/** Is drawn once in the page, and shows while somebody asks for a picture. */
export function ImageWindow() {
  if (!imagePicker.wish.value) return null;
  return (
    <Window wide steady title="同梱画像から選択" onClose={() => imagePicker.answer(null)}>
      <Images />
    </Window>
  );
}

function Images() {
  useEffect(() => void loadImages(), []);
  const { value: images } = stockImages;
  const { value: state } = imagesState;
  if (!images) return state.is === 'failed' ? <Failed text={state.message} onRetry={loadImages} /> : <Reading />;
  if (images.length === 0) return <Empty icon="image" text="画像がありません" />;
  const game = sets.value?.find(({ id }) => id === currentSetId.value)?.categoryName;
  return imageGroups(images, game).map(({ name, ofGroup }) => (
    <section key={name} class="images">
      <h3>
        {name === 'common' ? '共通' : <span data-no-i18n>{name}</span>}
        {name === game && <span class="images-own">（このセット）</span>}
      </h3>
      <div class="images-grid">
        {ofGroup.map((image) => (
          <ImageCard key={image.key} image={image} />
        ))}
      </div>
    </section>
  ));
}

function ImageCard({ image }: { image: StockImage }) {
  return (
    <button type="button" class="image-card" onClick={() => imagePicker.answer(image)}>
      <span class="image-picture">
        <Picture address={image.url} />
      </span>
      <span data-no-i18n>{image.label}</span>
    </button>
  );
}
