import { spawn } from 'node:child_process';
import { commandIn, type GitPlace, gitEnvironment } from '../../repositories/git-process.ts';

/**
 * Stored files, one after the other from one run of git. The content of each comes in pieces, so that the longest fits into
 * the memory, and only until the next one is asked for.
 */
export async function* readBlobs<File extends { object: string }>(
  mirror: GitPlace,
  files: readonly File[],
): AsyncGenerator<{ file: File; size: number; content: AsyncGenerator<Buffer> }> {
  if (files.length === 0) return;
  const reader = spawn(...commandIn(mirror, ['cat-file', '--batch']), {
    env: gitEnvironment(mirror),
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  // Whatever fails, it ends before every file was read.
  reader.on('error', () => {});
  const over = new Promise((resolve) => reader.once('close', resolve));
  reader.stdin.on('error', () => {});
  reader.stdin.end(linesOf(files.map(({ object }) => object)));
  const output = reader.stdout[Symbol.asyncIterator]();
  let read: Buffer = Buffer.alloc(0);
  const readOn = async () => {
    const { value, done } = await output.next();
    if (done) throw new Error('Git ended before every file was read.');
    read = Buffer.concat([read, value]);
  };
  /** Of the content that is being read. */
  let left = 0;
  const nextPiece = async () => {
    if (read.length === 0) await readOn();
    const piece = read.subarray(0, left);
    read = read.subarray(piece.length);
    left -= piece.length;
    return piece;
  };
  async function* content(): AsyncGenerator<Buffer> {
    while (left > 0) yield await nextPiece();
  }
  try {
    for (const file of files) {
      // Before each content stands a line that ends in its length, and behind it a line break.
      while (!read.includes('\n')) await readOn();
      const end = read.indexOf('\n');
      left = Number(read.toString('latin1', 0, end).split(' ')[2]);
      if (!Number.isSafeInteger(left)) throw new Error('Git could not read a file.');
      read = read.subarray(end + 1);
      yield { file, size: left, content: content() };
      left += 1;
      while (left > 0) await nextPiece();
    }
  } finally {
    reader.kill('SIGKILL');
    // It only counts as closed once nothing is left to be read.
    reader.stdout.destroy();
    await over;
  }
}

function linesOf(objects: readonly string[]): string {
  return objects.map((object) => `${object}\n`).join('');
}
