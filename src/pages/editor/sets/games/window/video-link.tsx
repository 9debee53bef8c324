import type { SetTemplate } from '../../../../../rules/editor/games.ts';
import { Icon, LinkButton } from '../../../ui/index.ts';

/** Whoever made the template has written the address. */
export function VideoLink({ template: { youtube_url } }: { template: SetTemplate }) {
  if (!youtube_url?.startsWith('https://')) return null;
  return (
    <p>
      <LinkButton outside href={youtube_url} title="紹介動画を見る（YouTube）">
        <Icon name="play" />
        紹介動画を見る
      </LinkButton>
    </p>
  );
}
