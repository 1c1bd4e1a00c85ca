/*
 * Builds the first bytes of pictures in each format by hand, with a chosen width and height, and
 * checks that the size limit is found from them. The fillers such as '1234' only keep the later
 * fields at the offsets where the reader looks.
 */
import { expect, test } from 'vitest';
import { pictureType } from './picture-type.ts';

/**
 * Two bytes for each number, the larger part first: 1025 becomes 4, 1. The next helper gives 1, 4.
 */
const big = (...numbers: number[]) => numbers.flatMap((number) => [number >> 8, number & 255]);
const little = (...numbers: number[]) => numbers.flatMap((number) => [number & 255, number >> 8]);
const bytes = (...parts: (string | number[])[]) =>
  Buffer.concat(
    parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.from(part))),
  );

/** The beginning of a picture that is so many pixels wide, or high. */
const PICTURES: Readonly<Record<string, (wide: number, high: number) => Buffer>> = {
  // PNG sizes take four bytes, hence a zero before each number.
  png: (wide, high) => bytes('\x89PNG\r\n\x1a\n', big(0, 13), 'IHDR', big(0, wide, 0, high)),
  // The size of the small picture that a camera puts before it counts for nothing.
  jpeg: (wide, high) =>
    bytes(
      // Like the first mark, the second has no length behind it.
      [0xff, 0xd8, 0xff, 1, 0xff, 0xe1],
      big(12),
      [0xff, 0xc0],
      big(8, 9, 9, 9),
      [0, 0xff, 0xff, 0xc2],
      big(17),
      [8],
      big(high, wide),
    ),
  // It ends at the comma, so the size of the first picture reads as 0 and only the whole counts.
  gif: (wide, high) => bytes('GIF89a', little(wide, high), [0, 0, 0], ','),
  'gif with a larger first picture': (wide, high) =>
    bytes('GIF89a', little(1, 1), [0x80, 0, 0], '123456', '!\xf9\x041234\0', ',', little(0, 0, wide, high)),
  'webp with losses': (wide, high) => bytes('RIFF1234WEBPVP8 1234123\x9d\x01\x2a', little(wide, high)),
  'webp without losses': (wide, high) => {
    // Both sizes are stored less one, in 14 bits each: 1025 by 16 becomes 1024 | (15 << 14).
    const size = Buffer.alloc(4);
    size.writeUInt32LE((wide - 1) | ((high - 1) << 14));
    return bytes('RIFF1234WEBPVP8L1234/', [...size]);
  },
  'webp with more in it': (wide, high) =>
    bytes('RIFF1234WEBPVP8X12341234', little(wide - 1), [0], little(high - 1), [0]),
  'icon with a png': (wide, high) =>
    bytes(little(0, 1, 1), [16, 16], '1234567890', little(22, 0), [...PICTURES.png!(wide, high)]),
  'icon with a bitmap': (wide, high) =>
    bytes(little(0, 1, 1), [16, 16], '1234567890', little(22, 0), little(40, 0, wide, 0, high * 2, 0)),
};

test.each(Object.entries(PICTURES))(
  'a %s of many pixels is no icon, however small the file',
  (_, picture) => {
    // 1024 is the last size allowed. One pixel more on a single side must be enough to refuse,
    // which shows that both sides are read.
    expect(pictureType(picture(1024, 1024))).toMatch(/^image\//);
    expect(pictureType(picture(1025, 16))).toBeNull();
    expect(pictureType(picture(16, 1025))).toBeNull();
  },
);
