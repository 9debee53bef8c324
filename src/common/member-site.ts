import { MEMBER_SITE } from '../rules/release-names.ts';

/** Where the member site is for this start: `QVR_SITE_URL` can name another place. */
export function memberSite({ QVR_SITE_URL }: NodeJS.ProcessEnv): string {
  return (QVR_SITE_URL || MEMBER_SITE).replace(/\/+$/, '');
}
