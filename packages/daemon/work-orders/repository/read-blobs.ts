import { spawn } from 'node:child_process';
import { commandIn, gitEnvironment } from '../../repositories/git-process.ts';
import { openRepository } from '../../repositories/open-repository.ts';
import type { SiteCode } from '../../repositories/site-code.ts';

/** The contents of stored files, each as it is asked for, from one run of git. */
export async function* readBlobs(code: SiteCode, objects: readonly string[]): AsyncGenerator<Buffer> {
  let left = objects.length;
  for await (const content of contentsIn(outputOf(code, ['--batch'], objects))) {
    left -= 1;
    yield content;
  }
  if (left > 0) throw new Error('Git ended before every file was read.');
}

/** How many bytes stored files have. None of them is read for it. */
export async function sizesOf(code: SiteCode, objects: readonly string[]): Promise<Map<string, number>> {
  const answer = Buffer.concat(await Array.fromAsync(outputOf(code, ['--batch-check'], objects))).toString();
  const sizes = answer.split('\n').map((line) => {
    const [object = '', , size] = line.split(' ');
    return [object, Number(size)] as const;
  });
  return new Map(sizes);
}

/** The first bytes of a stored file, however long it is. */
export async function beginningOfBlob(code: SiteCode, object: string, length: number): Promise<Buffer> {
  let beginning = Buffer.alloc(0);
  for await (const chunk of outputOf(code, ['blob', object])) {
    beginning = Buffer.concat([beginning, chunk]);
    if (beginning.length >= length) break;
  }
  return beginning.subarray(0, length);
}

/** What `cat-file` says of the objects that it is given, for as long as anybody listens. */
async function* outputOf(
  code: SiteCode,
  args: readonly string[],
  objects: readonly string[] = [],
): AsyncGenerator<Buffer> {
  using opened = await openRepository(code);
  const reader = spawn(...commandIn(opened.place, ['cat-file', ...args]), {
    env: gitEnvironment(opened.place),
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  // Whatever fails, it ends before it has said everything.
  reader.on('error', () => {});
  const over = new Promise((resolve) => reader.once('close', resolve));
  reader.stdin.on('error', () => {});
  reader.stdin.end(objects.map((object) => `${object}\n`).join(''));
  try {
    yield* reader.stdout;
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
