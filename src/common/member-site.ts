/** The member site's built-in address, without a trailing "/". `QVR_SITE_URL` moves the server to another one. */
export const MEMBER_SITE = 'https://plumivo.example';
