/** What no icon needs more of. A picture takes four bytes for each pixel once it is shown, however small its file is. */
const MOST_PIXELS = 1024;

interface Picture {
  contentType: string;
  start: RegExp;
  /** Every width and height that its head names. One that is cut off has none, and is never shown either. */
  sizes: (bytes: Buffer) => number[];
}

/** What a picture is, told by its first bytes. A server may say anything, and a drawing (SVG) can hold programs. */
const PICTURES: readonly Picture[] = [
  { contentType: 'image/png', start: /^\x89PNG\r\n/, sizes: sizeOfPng },
  { contentType: 'image/x-icon', start: /^\0\0\x01\0/, sizes: sizesOfIcon },
  { contentType: 'image/jpeg', start: /^\xff\xd8\xff/, sizes: sizeOfJpeg },
  { contentType: 'image/gif', start: /^GIF8/, sizes: sizesOfGif },
  { contentType: 'image/webp', start: /^RIFF.{4}WEBP/s, sizes: sizeOfWebp },
];

/** Null for what is no picture, or one too large to be an icon. */
export function pictureType(bytes: Buffer): string | null {
  const start = bytes.toString('latin1', 0, 16);
  const picture = PICTURES.find((each) => each.start.test(start));
  return picture?.sizes(bytes).every((pixels) => pixels <= MOST_PIXELS) ? picture.contentType : null;
}

function sizeOfPng(bytes: Buffer): number[] {
  return [big(bytes, 16, 4), big(bytes, 20, 4)];
}

/** Each of the pictures in it is a PNG, or a bitmap whose height counts twice. */
function sizesOfIcon(bytes: Buffer): number[] {
  const entries = bytes.subarray(6, 6 + 16 * little(bytes, 4, 2));
  return Array.from({ length: Math.floor(entries.length / 16) }, (_, index) => {
    const picture = bytes.subarray(little(entries, 16 * index + 12, 4));
    const isPng = picture.toString('latin1', 1, 4) === 'PNG';
    return isPng ? sizeOfPng(picture) : [little(picture, 4, 4), little(picture, 8, 4) / 2];
  }).flat();
}

function sizeOfJpeg(bytes: Buffer): number[] {
  let at = 2;
  while (at < bytes.length) {
    const marker = bytes[at + 1]!;
    // Anything may stand between two segments, and one may begin with several such bytes.
    if (bytes[at] !== 0xff || marker === 0xff || marker === 0) at += 1;
    else if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      return [big(bytes, at + 5, 2), big(bytes, at + 7, 2)];
    } else at += 2 + (marker === 1 || (marker >= 0xd0 && marker <= 0xd8) ? 0 : big(bytes, at + 2, 2));
  }
  return [];
}

/** Where the first of its pictures is larger than the whole, browsers make the whole as large. */
function sizesOfGif(bytes: Buffer): number[] {
  const whole = [little(bytes, 6, 2), little(bytes, 8, 2)];
  let at = 13 + coloursOfGif(bytes[10]);
  while (bytes[at] === 0x21) {
    at += 2;
    while (bytes[at]) at += bytes[at]! + 1;
    at += 1;
  }
  return [...whole, little(bytes, at + 5, 2), little(bytes, at + 7, 2)];
}

/** How many bytes its table of colours takes. */
function coloursOfGif(flags = 0): number {
  return flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0;
}

function sizeOfWebp(bytes: Buffer): number[] {
  const kind = bytes.toString('latin1', 12, 16);
  if (kind === 'VP8X') return [little(bytes, 24, 3) + 1, little(bytes, 27, 3) + 1];
  if (kind === 'VP8 ') return [little(bytes, 26, 2) & 0x3fff, little(bytes, 28, 2) & 0x3fff];
  const bits = little(bytes, 21, 4);
  return [(bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1];
}

/** A number whose largest part comes first; 0 beyond the end. */
function big(bytes: Buffer, at: number, length: number): number {
  return at + length <= bytes.length ? bytes.readUIntBE(at, length) : 0;
}

function little(bytes: Buffer, at: number, length: number): number {
  return at + length <= bytes.length ? bytes.readUIntLE(at, length) : 0;
}
