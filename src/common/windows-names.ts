/** Signs that no name has on Windows. A ":" would even write into a hidden part of another file. */
export const SIGNS_NOT_ON_WINDOWS = /[<>:"|?*\p{Cc}]/gu;

const DEVICE = /^(?:con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[\d¹²³])(?= *(?:\.|$))/i;

/** Whether Windows takes a file for one of its devices, whatever its ending. */
export function isDeviceName(file: string): boolean {
  return DEVICE.test(file);
}

/**
 * The nearest path that every program can open on Windows. Node can also make a folder whose name ends with a dot or a
 * blank, but neither the game nor the Explorer finds it.
 */
export function windowsPath(path: string): string {
  const names = path.replace(SIGNS_NOT_ON_WINDOWS, '_').split('/');
  return names.map((name) => (name === '.' ? name : name.replace(/[. ]$/, '_').replace(DEVICE, '$&_'))).join('/');
}
