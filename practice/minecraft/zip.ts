import { crc32, inflateRawSync } from 'node:zlib';

/** Path in the archive to content. Any path goes, ones that lead out of the folder too. */
export type ZipFiles = Readonly<Record<string, string | Uint8Array>>;

/** An archive with its files uncompressed. A jar is one too. */
export function makeZip(files: ZipFiles): Buffer {
  const entries: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [path, content] of Object.entries(files)) {
    const name = Buffer.from(path);
    const data = Buffer.from(content);
    // What an entry's own header and its line in the directory have in common, from the version to the length of the name.
    const head = Buffer.alloc(26);
    head.writeUInt16LE(20, 0);
    head.writeUInt16LE(0x0800, 2); // The name is UTF-8.
    head.writeUInt32LE(0x21_0000, 6); // The first of January 1980.
    head.writeUInt32LE(crc32(data), 10);
    head.writeUInt32LE(data.length, 14);
    head.writeUInt32LE(data.length, 18);
    head.writeUInt16LE(name.length, 22);

    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    const entry = Buffer.concat([Buffer.from('PK\x03\x04'), head, name, data]);
    entries.push(entry);
    directory.push(Buffer.from('PK\x01\x02\x14\x00'), head, place, name);
    offset += entry.length;
  }
  const list = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06');
  end.writeUInt16LE(entries.length, 8);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(list.length, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...entries, list, end]);
}

/** One file's text; undefined when the archive doesn't have it. Throws on what is no whole archive. */
export function readFromZip(zip: Buffer, path: string): string | undefined {
  const end = zip.lastIndexOf('PK\x05\x06');
  let at = zip.readUInt32LE(end + 16);
  for (let left = zip.readUInt16LE(end + 10); left > 0; left--) {
    const nameLength = zip.readUInt16LE(at + 28);
    if (zip.toString('utf8', at + 46, at + 46 + nameLength) === path) {
      const local = zip.readUInt32LE(at + 42);
      const start = local + 30 + zip.readUInt16LE(local + 26) + zip.readUInt16LE(local + 28);
      const data = zip.subarray(start, start + zip.readUInt32LE(at + 20));
      return (zip.readUInt16LE(at + 10) === 0 ? data : inflateRawSync(data)).toString();
    }
    at += 46 + nameLength + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32);
  }
  return undefined;
}

/** A plugin as the game server loads it. */
export function makePluginJar(name: string, version: string): Buffer {
  return makeZip({ 'plugin.yml': `name: ${name}\nversion: '${version}'\nmain: practice.Plugin\n` });
}
