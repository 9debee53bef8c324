/** Signs that no name has on Windows. A ":" would even write into a hidden part of another file. */
export const SIGNS_NOT_ON_WINDOWS = /[<>:"|?*\p{Cc}]/gu;

/** Whether Windows takes a file for one of its devices, whatever its ending. */
export function isDeviceName(file: string): boolean {
  return /^(?:con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[\d¹²³]) *(?:\.|$)/i.test(file);
}
