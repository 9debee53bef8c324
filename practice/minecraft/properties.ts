/** server.properties as Java reads and writes it: with backslashes before what has a meaning there. */

export function parseProperties(text: string): Map<string, string> {
  const properties = new Map<string, string>();
  // A backslash at its end continues a line.
  for (const line of text.replace(/(?<!\\)((?:\\\\)*)\\\r?\n\s*/g, '$1').split(/\r?\n/)) {
    const match = /^\s*(?![#!])((?:\\.|[^\\:=\s])+)\s*[:=]?\s*(.*)$/.exec(line);
    if (match) properties.set(withoutEscapes(match[1] ?? ''), withoutEscapes(match[2] ?? ''));
  }
  return properties;
}

export function printProperties(properties: Map<string, string>): string {
  const lines = [...properties].sort().map(([key, value]) => `${withEscapes(key)}=${withEscapes(value)}\n`);
  return `#Minecraft server properties\n#${new Date().toUTCString()}\n${lines.join('')}`;
}

function withoutEscapes(text: string): string {
  return text.replace(/\\(u[\da-fA-F]{4}|.)/g, (_, code: string) => {
    if (code.length > 1) return String.fromCharCode(Number.parseInt(code.slice(1), 16));
    if (code === 'u') throw new Error('Malformed \\uxxxx encoding.');
    return { t: '\t', n: '\n', r: '\r', f: '\f' }[code] ?? code;
  });
}

function withEscapes(text: string): string {
  return text
    .replace(/^ |[\\:=#!]/g, '\\$&')
    .replace(/[^ -~]/g, (char) => `\\u${char.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`);
}
