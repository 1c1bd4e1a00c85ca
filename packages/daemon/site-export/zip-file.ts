import { createReadStream, createWriteStream } from 'node:fs';
import { open } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { openPromise } from 'yauzl';
import { ZipFile } from 'yazl';

/** What is to stand in a zip file: a text, or the file at a path, under the name that it has there. */
export type ZipEntry = { name: string } & ({ text: string } | { path: string });

/** Writes a new file that only its owner may read. */
export async function writeZip(
  path: string,
  entries: readonly ZipEntry[],
  signal: AbortSignal,
): Promise<void> {
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  zip.on('error', (error) => output.destroy(error));
  for (const entry of entries) {
    if ('text' in entry) zip.addBuffer(Buffer.from(entry.text), entry.name);
    // Opened one after the other: there can be more than a process may have open.
    else zip.addReadStreamLazy(entry.name, (use) => use(null, createReadStream(entry.path)));
  }
  zip.end();
  await pipeline(output, createWriteStream(path, { flags: 'wx', mode: 0o600 }), { signal });
  await using file = await open(path, 'r+');
  await file.sync();
}

/** Reads a whole zip file. Answers the names of what it holds undamaged. */
export async function readZip(path: string, signal: AbortSignal): Promise<Set<string>> {
  const zip = await openPromise(path, { autoClose: false });
  const sound = new Set<string>();
  try {
    for await (const entry of zip.eachEntry()) {
      signal.throwIfAborted();
      let sum = 0;
      for await (const piece of await zip.openReadStreamPromise(entry)) sum = crc32(piece as Buffer, sum);
      if (sum === entry.crc32) sound.add(entry.fileName);
    }
  } finally {
    zip.close();
  }
  return sound;
}
