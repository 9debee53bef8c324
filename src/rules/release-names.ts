/** Names that are set before a release. */

/** The member site's address, without a trailing "/". */
export const MEMBER_SITE = 'https://plumivo.example';

/** The package name of the Android app. */
export const ANDROID_APP = 'example.plumivo';
