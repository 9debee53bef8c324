/** A Twitch channel's name alone, also out of its address. Empty when there is none in it. */
export function twitchNameOf(typed: string): string {
  return typed
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/^(www\.|m\.)?twitch\.tv(\/|$)/, '')
    .replace(/^[#@]/, '')
    .replace(/[/?#].*$/, '');
}
