import { Icon } from '../ui/index.ts';
import { siteHref } from './site-page.ts';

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
      href={siteHref(`/guide/${page}/`)}
      target="_blank"
      rel="noreferrer"
      title={label}
      aria-label={label}
    >
      <Icon name="help" />
    </a>
  );
}
