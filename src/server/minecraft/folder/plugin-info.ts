import { inflateRawSync } from 'node:zlib';

export interface PluginInfo {
  name: string;
  /** Empty when the plugin names none. */
  version: string;
}

const DESCRIPTIONS = ['plugin.yml', 'paper-plugin.yml'];
const LARGEST_DESCRIPTION = 1_048_576;

/** What a jar says of the plugin in it; null when it holds none that the server could load. */
export function readPluginInfo(jar: Buffer): PluginInfo | null {
  let text: string;
  try {
    text = readDescription(jar) ?? '';
  } catch {
    // Damaged, or no archive at all: a number in it leads outside.
    return null;
  }
  const name = topLevelValue(text, 'name');
  return name ? { name, version: topLevelValue(text, 'version') } : null;
}

/** The first description in the archive's directory. It is read by hand: one small text out of up to 100 MB. */
function readDescription(jar: Buffer): string | undefined {
  // The directory's place stands in the last record, before a comment of any length up to 65,535.
  const tail = jar.subarray(-(22 + 65_535));
  const end = tail.lastIndexOf('PK\x05\x06', tail.length - 22);
  if (end < 0) return undefined;
  let at = tail.readUInt32LE(end + 16);
  for (let left = tail.readUInt16LE(end + 10); left > 0; left--) {
    if (jar.readUInt32LE(at) !== 0x02014b50) return undefined;
    const nameEnd = at + 46 + jar.readUInt16LE(at + 28);
    if (DESCRIPTIONS.includes(jar.toString('utf8', at + 46, nameEnd))) return readEntry(jar, at);
    at = nameEnd + jar.readUInt16LE(at + 30) + jar.readUInt16LE(at + 32);
  }
  return undefined;
}

function readEntry(jar: Buffer, at: number): string | undefined {
  const method = jar.readUInt16LE(at + 10);
  const local = jar.readUInt32LE(at + 42);
  if (jar.readUInt32LE(at + 24) > LARGEST_DESCRIPTION || jar.readUInt32LE(local) !== 0x04034b50) return undefined;
  const start = local + 30 + jar.readUInt16LE(local + 26) + jar.readUInt16LE(local + 28);
  const data = jar.subarray(start, start + jar.readUInt32LE(at + 20));
  if (method === 0) return data.toString();
  return method === 8 ? inflateRawSync(data, { maxOutputLength: LARGEST_DESCRIPTION }).toString() : undefined;
}

/** A value at the top level of a YAML text; empty when it isn't there. */
function topLevelValue(text: string, key: string): string {
  const rest = new RegExp(`^${key}[ \\t]*:(.*)$`, 'm').exec(text)?.[1] ?? '';
  // Looking back once, it reads a long run of blanks only once.
  const value = rest.replace(/(?<!\s)\s+#.*/, '').trim();
  return (/^(['"])(.*)\1$/.exec(value)?.[2] ?? value).trim();
}
