/** The member site's built-in address, without a trailing "/". */
export const MEMBER_SITE = 'https://plumivo.example';

/** Where it is for this start: `QVR_SITE_URL` can name another place. */
export function memberSite({ QVR_SITE_URL }: NodeJS.ProcessEnv): string {
  return (QVR_SITE_URL || MEMBER_SITE).replace(/\/+$/, '');
}
