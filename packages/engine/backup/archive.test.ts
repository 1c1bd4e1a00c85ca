/*
 * Tests the archive format from both ends: archives are written into temporary folders, read back,
 * and damaged on purpose. The helpers feed each other: sourceFolder makes random files and their
 * list, written packs them with writeArchive, and reading restores the result into a folder the
 * test can inspect. Two tests go beneath that, to the chunk encryption and the byte queue, and one
 * hands a container made by hand to extractContainer. Backups of format 1 are put together by
 * archiveV1, so the reader meets bytes that writeArchive had no part in.
 */
import { createCipheriv, randomBytes, scryptSync } from 'node:crypto';
import { appendFileSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { sha256File } from '../storage/sha256-file.ts';
import type { BackupHeader } from './archive-head.ts';
import { blobRelativePath, computeManifestSha256 } from './backup-manifest.ts';
import { ByteQueue } from './byte-queue.ts';
import { ChunkDecryptor } from './chunk-decryptor.ts';
import { encryptChunks } from './encrypt-chunks.ts';
import { extractContainer } from './extract-container.ts';
import { readArchive } from './read-archive.ts';
import { sourceIn, writeArchive } from './write-archive.ts';

const PASSPHRASE = 'correct horse — battery';

/** Files named as in a data directory. They need not be databases to be packed. */
function sourceFolder(sizes: Record<string, number>) {
  const root = temporaryFolder();
  const files = Object.entries(sizes).map(([name, size]) => {
    writeFileSync(join(root, name), randomBytes(size));
    const sha256 = sha256File(join(root, name));
    return name.endsWith('.db')
      ? { name, relativePath: name, kind: 'sqlite_db' as const, bytes: size, sha256 }
      : { name, relativePath: blobRelativePath(sha256), kind: 'evidence_blob' as const, bytes: size, sha256 };
  });
  // A blob is packed under a path made from its digest but lies in the folder under its plain
  // name, so a path the writer asks for is turned back into that name.
  const nameOf = new Map(files.map(({ name, relativePath }) => [relativePath, name]));
  return {
    files: files.map(({ name: _, ...file }) => file),
    sourceOf: (path: string) => sourceIn(root)(nameOf.get(path)!),
  };
}

/**
 * The default sizes give a database longer than one chunk of 1 MiB, an empty one, and one evidence
 * blob. Members of `more` go into the contents and into each file entry alike.
 */
async function written(
  sizes: Record<string, number> = { 'control.db': 3_000_000, 'dfs.db': 0, blob: 70_000 },
  more: object = {},
) {
  const { files, sourceOf } = sourceFolder(sizes);
  const path = join(temporaryFolder(), 'a.drumel-backup');
  const contents = {
    createdAt: '2026-12-08T00:00:00Z',
    workspaceId: 'w-1',
    activeGenerationId: 'gen-1',
    schemaVersions: { control: 1, dfs: 1, gsc: 1, workspace: 1 },
    files: files.map((file) => ({ ...file, ...more })),
    ...more,
  };
  const archive = await writeArchive({ path, passphrase: PASSPHRASE, contents, sourceOf });
  return { path, ...archive };
}

const reading = (path: string, root = temporaryFolder(), passphrase = PASSPHRASE) =>
  readArchive(path, passphrase, { mode: 'restore', root });

test('what was written comes back to the byte, and a check leaves the evidence where it is', async () => {
  const { path, manifest, archiveSha256 } = await written();
  const root = temporaryFolder();
  expect(await reading(path, root)).toMatchObject({ manifest, archiveSha256, blobCountVerified: 1 });
  for (const { relativePath, sha256 } of manifest.files) {
    expect(sha256File(join(root, relativePath))).toBe(sha256);
  }
  const scratch = temporaryFolder();
  const { blobCountVerified } = await readArchive(path, PASSPHRASE, { mode: 'verify', root: scratch });
  expect([blobCountVerified, readdirSync(scratch).sort()]).toEqual([1, ['control.db', 'dfs.db']]);
  expect(archiveSha256).toBe(sha256File(path));
});

test('what a later version adds to the list of files is read over, though the digest covers it', async () => {
  const { path, manifest } = await written({ 'control.db': 9 }, { note: 'new' });
  const read = await reading(path);
  // File entries are hashed whole, note included, so the digest has to be compared before unknown
  // members are dropped.
  expect(read.manifest.sha256).toBe(manifest.sha256);
  expect(JSON.stringify(read.manifest)).not.toContain('note');
});

test('contents that end before the last file leave nothing half-written behind', async () => {
  const { manifest } = await written({ 'control.db': 9000 });
  const text = Buffer.from(JSON.stringify(manifest));
  const length = Buffer.alloc(4);
  length.writeUInt32BE(text.length);
  // The manifest announces 9,000 bytes for control.db and the stream ends after 4,000, so the
  // failure comes in the middle of that file.
  const contents = Readable.from([length, text, Buffer.alloc(4000)]);
  const root = temporaryFolder();
  await expect(extractContainer(contents, { mode: 'restore', root })).rejects.toThrow('before all of its');
  expect(readdirSync(root)).toEqual([]);
});

test('a wrong passphrase is told before anything is written', async () => {
  const { path } = await written();
  const root = temporaryFolder();
  await expect(reading(path, root, 'correct horse')).rejects.toMatchObject({
    details: { reason: 'wrong_passphrase' },
  });
  expect(readdirSync(root)).toEqual([]);
});

test('any byte that is changed, cut, added or moved is noticed', async () => {
  const { path } = await written({ 'control.db': 2_500_000 });
  const whole = readFileSync(path);
  // The prefix is 14 bytes of magic, a 4-byte big-endian length and the header itself, so the
  // first chunk starts at 18 plus that length.
  const headerEnd = 18 + whole.readUInt32BE(14);
  // A full chunk of 1 MiB carries a 16-byte tag. With 2,500,000 random bytes there are two full
  // frames and a shorter last one, so at(0) and at(1) can trade places without changing the
  // length.
  const frame = 1_048_576 + 16;
  const at = (index: number) => whole.subarray(headerEnd + index * frame, headerEnd + (index + 1) * frame);
  // subarray gives views of the same memory, so the flip is done on a copy; otherwise one case
  // would spoil the others.
  const flipped = (position: number) => {
    const copy = Buffer.from(whole);
    copy[position]! ^= 1;
    return copy;
  };
  const faults: [string, Buffer][] = [
    ['cut on a border', whole.subarray(0, headerEnd + frame)],
    ['cut within', whole.subarray(0, headerEnd + frame + 5000)],
    [
      'swapped',
      Buffer.concat([whole.subarray(0, headerEnd), at(1), at(0), whole.subarray(headerEnd + 2 * frame)]),
    ],
    [
      'repeated',
      Buffer.concat([whole.subarray(0, headerEnd + frame), at(0), whole.subarray(headerEnd + frame)]),
    ],
    ['longer', Buffer.concat([whole, Buffer.from([0])])],
    ...Array.from({ length: 40 }, (_, index): [string, Buffer] => {
      // Forty positions, spread evenly over the file. Byte 0 lies in the magic; the next, some
      // 62,500 bytes on, is already among the encrypted chunks.
      const position = Math.floor((index / 40) * whole.length);
      return [`byte ${position}`, flipped(position)];
    }),
  ];
  for (const [name, bytes] of faults) {
    const damaged = join(temporaryFolder(), 'damaged.drumel-backup');
    writeFileSync(damaged, bytes);
    const root = temporaryFolder();
    await expect(reading(damaged, root), name).rejects.toMatchObject({ code: 'invalid_input' });
    expect(existsSync(join(root, 'control.db')), name).toBe(false);
  }
});

test.each([0, 1, 2047, 2048, 2049])(
  'a text of %d bytes in chunks of 1,024 ends with a marked one',
  async (length) => {
    const header = { noncePrefixHex: '00'.repeat(7), chunkBytes: 1024 } as BackupHeader;
    const prefix = Buffer.from('head');
    const material = () => Buffer.alloc(64, 7);
    const keys = { material: material(), noncePrefix: Buffer.alloc(7), prefix, chunkBytes: 1024 };
    const text = randomBytes(length);
    const frames = await Readable.from([text]).compose(async function* (source: AsyncIterable<Buffer>) {
      yield* encryptChunks(source, keys);
    });
    const sizes: number[] = [];
    frames.on('data', (frame: Buffer) => sizes.push(frame.length));
    const plain = Buffer.concat(
      await frames.compose(new ChunkDecryptor(header, prefix, material())).toArray(),
    );
    expect(plain.equals(text)).toBe(true);
    // The last frame holds the remainder and its 16-byte tag: 2,049 bytes give 1 + 16 = 17. At 0
    // and 2,048 the remainder is 0, so an empty chunk of 16 bytes still carries the end mark.
    expect(sizes.at(-1)).toBe((length % 1024) + 16);
  },
);

test('a queue hands out bytes in their order, whatever pieces they came in', () => {
  const queue = new ByteQueue();
  for (const text of ['ab', 'cde', '', 'f']) queue.push(Buffer.from(text));
  // Three bytes cross from 'ab' into 'cde', and takeUpTo(9) settles for the three that are left,
  // where take would throw.
  expect([queue.take(3), queue.takeUpTo(9)].map(String)).toEqual(['abc', 'def']);
  expect(() => queue.take(1)).toThrow('ByteQueue underflow');
});

/** A backup as earlier versions made it, put together apart from the code that reads it. */
function archiveV1(change: (records: [string, Buffer][]) => void = () => {}): string {
  const data = Buffer.from('not a database, but as many bytes as one');
  const sha256 = sha256Of(data);
  const manifest = {
    formatVersion: 1 as const,
    createdAt: '2025-01-01T00:00:00Z',
    productSlug: 'drumel',
    workspaceId: 'w-1',
    activeGenerationId: 'gen-1',
    files: [{ relativePath: 'control.db', kind: 'sqlite_db' as const, bytes: data.length, sha256 }],
    blobCount: 0,
  };
  const records: [string, Buffer][] = [['control.db', data]];
  // The manifest is already made from the single record, so a record added here is counted in the
  // container but not listed.
  change(records);
  const length = (value: number) => {
    const bytes = Buffer.alloc(4);
    bytes.writeUInt32BE(value);
    return bytes;
  };
  const text = Buffer.from(JSON.stringify({ ...manifest, sha256: computeManifestSha256(manifest) }));
  // Format 1 puts a length before the manifest, then the number of records, then each record as
  // path and bytes, both with a length of their own.
  const container = Buffer.concat([
    length(text.length),
    text,
    length(records.length),
    ...records.flatMap(([path, bytes]) => [
      length(path.length),
      Buffer.from(path),
      length(bytes.length),
      bytes,
    ]),
  ]);
  const salt = randomBytes(32);
  const iv = randomBytes(12);
  const header = Buffer.from(
    JSON.stringify({
      formatVersion: 1,
      kdf: 'scrypt',
      productSlug: 'drumel',
      saltHex: salt.toString('hex'),
      ivHex: iv.toString('hex'),
    }),
  );
  const prefix = Buffer.concat([Buffer.from('DRUMEL_BAK_V1\0'), length(header.length), header]);
  // Format 1 uses all 32 derived bytes as the key, at the default cost of node:crypto, and stores
  // no key check.
  const cipher = createCipheriv('aes-256-gcm', scryptSync(PASSPHRASE, salt, 32), iv);
  // The plain prefix is authenticated along with the body, so a changed header fails the tag; it
  // has to be given before the first update.
  cipher.setAAD(prefix);
  const body = Buffer.concat([cipher.update(gzipSync(container)), cipher.final()]);
  const path = join(temporaryFolder(), 'old.drumel-backup');
  writeFileSync(path, Buffer.concat([prefix, body, cipher.getAuthTag()]));
  return path;
}

function sha256Of(bytes: Buffer): string {
  const path = join(temporaryFolder(), 'bytes');
  writeFileSync(path, bytes);
  return sha256File(path);
}

test('a backup of the earlier format is still read, and refused when it holds more than it lists', async () => {
  expect(await reading(archiveV1())).toMatchObject({ formatVersion: 1, blobCountVerified: 0 });
  await expect(
    reading(archiveV1((records) => records.push(['control.db', Buffer.alloc(1)]))),
  ).rejects.toThrow('Container file count (2) does not match manifest (1).');
  // The extra byte shifts what is taken for the closing tag. Without a key check that looks the
  // same as a wrong passphrase, so the message names both.
  const cut = archiveV1();
  appendFileSync(cut, 'x');
  await expect(reading(cut)).rejects.toThrow('the passphrase is wrong, or the file is damaged');
});
