import { crc32, deflateSync } from 'node:zlib';
import type { Business } from './business.ts';

const SIZE = 32;
/** Most small businesses have no icon of their own. */
const COLOURS: Record<string, readonly [red: number, green: number, blue: number]> = {
  'tidewell-plumbing': [22, 92, 150],
  'bellwren-early-learning': [214, 122, 38],
  'pennyfern-digital': [40, 110, 72],
  rosterwren: [108, 66, 158],
};

/** A site's icon as a PNG: a light dot on the site's colour. */
export function iconOf({ slug }: Business): Buffer<ArrayBuffer> | null {
  const colour = COLOURS[slug];
  if (!colour) return null;
  const rows = Array.from({ length: SIZE }, (_row, y) => [
    0,
    ...Array.from({ length: SIZE }, (_pixel, x) => {
      const isDot = Math.hypot(x - SIZE / 2, y - SIZE / 2) < SIZE / 4;
      return isDot ? [250, 248, 240] : colour;
    }).flat(),
  ]);
  const header = Buffer.alloc(13);
  header.writeUInt32BE(SIZE, 0);
  header.writeUInt32BE(SIZE, 4);
  // Eight bits for each of red, green and blue.
  header.set([8, 2], 8);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.from(rows.flat()))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(type), data]);
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  check.writeUInt32BE(crc32(content));
  return Buffer.concat([length, content, check]);
}
