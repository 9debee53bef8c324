import { Button, EmojiText } from '../../../ui/index.ts';
import { library, makeFromSet } from '../records/library.ts';

interface ReadySetsProps {
  onMade(): unknown;
}

/** Whole effects that the member site has ready. */
export function ReadySets({ onMade }: ReadySetsProps) {
  const sets = library.value?.sets ?? [];
  if (sets.length === 0) return <p class="field-note">素材はまだありません。</p>;
  return sets.map((set) => (
    <article key={set.name} class="effect-set">
      <h3>
        <EmojiText text={set.name} />
      </h3>
      {set.desc && <p>{set.desc}</p>}
      <Button
        dense
        onPress={() => {
          onMade();
          return makeFromSet(set);
        }}
      >
        これで作る
      </Button>
    </article>
  ));
}
