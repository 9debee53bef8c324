import { siteOrigin } from '../boot.ts';
import { pageAddress } from '../ui/index.ts';
import { place } from './place.ts';

/** A page of the member site, in the page's language where it has one. For links that open in the streamer's own browser. */
export function siteHref(path: string): string {
  return siteOrigin() + pageAddress(path);
}

/** A picture of the site's guide. The site lends it to other origins when it is asked like this. */
export function sitePicture(path: string): string {
  if (!place.inProgram) return path;
  return `${siteOrigin()}${path}${path.includes('?') ? '&' : '?'}cors=1`;
}
