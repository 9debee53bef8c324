import { boot } from '../boot.ts';
import { Icon, pageAddress } from '../ui/index.ts';

interface GuideLinkProps {
  /** The page's name in the member site's guide. */
  page: string;
  label?: string;
}

/** Opens the guide in the streamer's own browser, in the page's language. */
export function GuideLink({ page, label = '使い方' }: GuideLinkProps) {
  return (
    <a
      class="icon-button"
      href={boot.STUDIO_SITE_ORIGIN + pageAddress(`/guide/${page}/`)}
      target="_blank"
      rel="noreferrer"
      title={label}
      aria-label={label}
    >
      <Icon name="help" />
    </a>
  );
}
