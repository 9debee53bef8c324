import { useEffect } from 'preact/hooks';
import { currentSetId, sets } from '../../sets/my-sets/index.ts';
import { Empty, Failed, Picture, Reading, Window } from '../../ui/index.ts';
import { imagePicker } from './choose-image.ts';
import { imageGroups, imagesState, loadImages, type StockImage, stockImages } from './images.ts';

/** Is drawn once in the page, and shows while somebody asks for a picture. */
export function ImageWindow() {
  const { value: wish } = imagePicker.wish;
  if (!wish) return null;
  const { ofGame, game = sets.value?.find(({ id }) => id === currentSetId.value)?.categoryName } = wish;
  return (
    <Window wide steady title="同梱画像から選択" onClose={() => imagePicker.answer(null)}>
      {ofGame && ofGame.images.length > 0 && (
        <section class="images">
          <h3>
            <span data-no-i18n>{ofGame.name}</span>
            <span class="images-own">（このゲーム）</span>
          </h3>
          <Cards images={ofGame.images} />
        </section>
      )}
      <Images without={ofGame?.images ?? []} game={game} />
    </Window>
  );
}

interface ImagesProps {
  /** Groups with one of these are there already. */
  without: readonly StockImage[];
  game: string | null | undefined;
}

function Images({ without, game }: ImagesProps) {
  useEffect(() => void loadImages(), []);
  const { value: images } = stockImages;
  const { value: state } = imagesState;
  if (!images)
    return state.is === 'failed' ? <Failed text={state.message} onRetry={() => loadImages()} /> : <Reading />;
  if (images.length === 0) return <Empty icon="image" text="画像がありません" />;
  const isThere = ({ key }: StockImage) => without.some((one) => one.key === key);
  const groups = imageGroups(images, game).filter(({ ofGroup }) => !ofGroup.some(isThere));
  return groups.map(({ name, ofGroup }) => (
    <section key={name} class="images">
      <h3>
        {name === 'common' ? '共通' : <span data-no-i18n>{name}</span>}
        {name === game && <span class="images-own">（このセット）</span>}
      </h3>
      <Cards images={ofGroup} />
    </section>
  ));
}

function Cards({ images }: { images: readonly StockImage[] }) {
  return (
    <div class="images-grid">
      {images.map((image) => (
        <ImageCard key={image.key} image={image} />
      ))}
    </div>
  );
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
