import { open } from 'node:fs/promises';

const CHUNK_BYTES = 64 * 1024;
const LINE_FEED = 0x0a;

/** The last lines of a text file of any size, or null when there is no such file. */
export async function readLogTail(filePath: string, lines = 50): Promise<string[] | null> {
  const wanted = Math.max(1, Math.trunc(lines));
  const file = await open(filePath).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
  if (!file) return null;
  try {
    let position = (await file.stat()).size;
    const chunks: Buffer[] = [];
    // One line feed more than the lines asked for makes the first of them whole.
    for (let lineFeeds = 0; position > 0 && lineFeeds <= wanted; ) {
      const length = Math.min(CHUNK_BYTES, position);
      position -= length;
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position);
      const chunk = buffer.subarray(0, bytesRead);
      lineFeeds += chunk.reduce((count, byte) => (byte === LINE_FEED ? count + 1 : count), 0);
      chunks.unshift(chunk);
    }
    // Decoded as a whole, since a character may lie across two chunks.
    const text = Buffer.concat(chunks).toString();
    return text === '' ? [] : text.replace(/\n$/, '').split('\n').slice(-wanted);
  } finally {
    await file.close();
  }
}
