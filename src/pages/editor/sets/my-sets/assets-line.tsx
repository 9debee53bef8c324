import { Icon } from '../../ui/index.ts';
import type { AssetNews } from './asset-news.ts';

/** Stands beside a title, so that nothing moves when it comes and goes. */
export function AssetsLine({ news }: { news: AssetNews | undefined }) {
  if (!news) return null;
  const { is, text } = news;
  return (
    <p class={is === 'failed' ? 'sets-warning' : undefined} role="status">
      {is === 'coming' ? <span class="ring" /> : <Icon name={is === 'there' ? 'check' : 'warn'} />}
      {text}
    </p>
  );
}
