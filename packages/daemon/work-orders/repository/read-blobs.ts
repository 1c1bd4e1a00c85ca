import { spawn } from 'node:child_process';
import { commandIn, type GitPlace, gitEnvironment } from '../../repositories/git-process.ts';

/** The contents of stored files, each as it is asked for, from one run of git. */
export function readBlobs(mirror: GitPlace, objects: readonly string[]): AsyncGenerator<Buffer> {
  return contentsIn(outputOf(mirror, ['--batch'], objects));
}

/** The content of a stored file piece by piece, however long it is. */
export function readBlob(mirror: GitPlace, object: string): AsyncGenerator<Buffer> {
  return outputOf(mirror, ['blob', object]);
}

/** How many bytes stored files have. None of them is read for it. */
export async function sizesOf(mirror: GitPlace, objects: readonly string[]): Promise<Map<string, number>> {
  const answer = Buffer.concat(
    await Array.fromAsync(outputOf(mirror, ['--batch-check'], objects)),
  ).toString();
  const sizes = answer.split('\n').map((line) => {
    const [object = '', , size] = line.split(' ');
    return [object, Number(size)] as const;
  });
  return new Map(sizes);
}

/** What `cat-file` says of the objects that it is given, for as long as anybody listens. */
async function* outputOf(
  mirror: GitPlace,
  args: readonly string[],
  objects: readonly string[] = [],
): AsyncGenerator<Buffer> {
  const reader = spawn(...commandIn(mirror, ['cat-file', ...args]), {
    env: gitEnvironment(mirror),
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  // Whatever fails, it ends with another code than 0.
  reader.on('error', () => {});
  const over = new Promise<number | null>((resolve) => reader.once('close', resolve));
  reader.stdin.on('error', () => {});
  reader.stdin.end(objects.map((object) => `${object}\n`).join(''));
  try {
    yield* reader.stdout;
    if ((await over) !== 0) throw new Error('Git ended before every file was read.');
  } finally {
    reader.kill('SIGKILL');
    await over;
  }
}

/** Before each content stands a line that ends in its length, and behind it a line break. */
async function* contentsIn(output: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let read: Buffer[] = [];
  let length = 0;
  let size: number | null = null;
  const rest = (from: number) => {
    const whole = Buffer.concat(read);
    read = [whole.subarray(from)];
    length = whole.length - from;
    return whole;
  };
  for await (const chunk of output) {
    read.push(chunk);
    length += chunk.length;
    while (true) {
      if (size === null) {
        const end = rest(0).indexOf('\n');
        if (end < 0) break;
        size = Number(
          rest(end + 1)
            .toString('latin1', 0, end)
            .split(' ')[2],
        );
        if (!Number.isSafeInteger(size)) throw new Error('Git could not read a file.');
      }
      if (length <= size) break;
      const content = rest(size + 1).subarray(0, size);
      size = null;
      yield content;
    }
  }
}
