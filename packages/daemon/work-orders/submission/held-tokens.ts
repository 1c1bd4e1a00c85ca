import { authenticateBearer } from '#engine/storage/control/agent-profiles.ts';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { TOKEN_PREFIX_OWNER, TOKEN_PREFIX_PROFILE } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { askGit, type GitPlace } from '../../repositories/git-process.ts';
import { readBlobs } from '../repository/read-blobs.ts';
import type { SubmittedChange } from '../repository/submitted-change.ts';

const PREFIXES = [TOKEN_PREFIX_OWNER, TOKEN_PREFIX_PROFILE];
const TOKEN = new RegExp(`(?:${PREFIXES.join('|')})[\\w-]{43}`, 'g');

/**
 * Refuses work that holds a token which still works, since whoever reads the repository could act with it. What a later
 * commit took out again is still in the branch, and so is what stands in a commit's message.
 */
export async function assertHoldsNoToken(
  control: ControlStore,
  mirror: GitPlace,
  { base, head }: SubmittedChange,
): Promise<void> {
  const list = await askGit(mirror, ['rev-list', '--objects', '--filter=blob:limit=20m', head, `^${base}`]);
  const listed = list.split('\n').flatMap((line) => {
    const [, object, path = ''] = /^(\w+) ?(.*)$/.exec(line) ?? [];
    return object ? { object, path } : [];
  });
  const objects = listed.map(({ object }) => object);
  let at = 0;
  for await (const content of readBlobs(mirror, objects)) {
    const { path } = listed[at]!;
    at += 1;
    if (holdsToken(control, Buffer.concat(await Array.fromAsync(content))))
      throw refusal(path || 'the message of a commit');
  }
}

/** What an agent says of its work is kept and shown too. */
export function assertSaysNoToken(control: ControlStore, summary: string | null): void {
  if (holdsToken(control, Buffer.from(summary ?? ''))) throw refusal('the summary');
}

function refusal(where: string): AppError {
  return new AppError(
    'conflict',
    `The work holds an access token for this service, in ${where}. Whoever reads it could act with it.`,
    { reason: 'holds_token', where },
    'Take it out of the summary and of every commit of the branch, then submit the work again. If it was pushed, it has to be revoked, too.',
  );
}

function holdsToken(control: ControlStore, content: Buffer): boolean {
  if (!PREFIXES.some((prefix) => content.includes(prefix))) return false;
  const tokens = content.toString('latin1').matchAll(TOKEN);
  return tokens.some(([token]) => authenticateBearer(control, token) !== null);
}
