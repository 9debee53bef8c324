/**
 * The scripts that a game of the Godot engine loads at its start, as its file `override.cfg` names them. All other lines of
 * it are somebody else's, and stay as they are.
 */
const SECTION = '[autoload]';

/** `script`: null takes it out. */
export function withAutoload(text: string, id: string, script: string | null): string {
  const end = text.includes('\r\n') ? '\r\n' : '\n';
  const name = `Plumivo_${id.replaceAll('-', '_')}`;
  const lines = text.split(/\r?\n/).filter((line) => !line.startsWith(`${name}=`));
  if (script === null) return lines.join(end);
  const line = `${name}="*res://${script.replaceAll('\\', '/')}"`;
  const section = lines.findIndex((one) => one.trim() === SECTION);
  if (section >= 0) return lines.toSpliced(section + 1, 0, line).join(end);
  const before = lines.join(end).trimEnd();
  return [...(before ? [before, ''] : []), SECTION, line, ''].join(end);
}

/** Whether nobody but the program had something in it. */
export function isEmptyConfig(text: string): boolean {
  return text.replace(SECTION, '').trim() === '';
}
