import { setImmediate as nextTurn } from 'node:timers/promises';
import { workingTokenHashes } from '#engine/storage/control/agent-profiles.ts';
import { hashToken } from '#engine/storage/control/bearer-token.ts';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { TOKEN_PREFIX_OWNER, TOKEN_PREFIX_PROFILE } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { askGit, type GitPlace } from '../../repositories/git-process.ts';
import { readBlobs } from '../repository/read-blobs.ts';
import type { SubmittedChange } from '../repository/submitted-change.ts';

/** One can begin within what only looks like another. */
const TOKEN = new RegExp(`(?:${TOKEN_PREFIX_OWNER}|${TOKEN_PREFIX_PROFILE})(?=([\\w-]{43}))`, 'g');
/** In characters: more than a token has. */
const OVERLAP = 100;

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
  const files = Array.from(list.matchAll(/(\w+) ?(.*?)\n/gs), ([, object = '', path]) => ({ object, path }));
  const working = workingTokenHashes(control);
  for await (const { file, content } of readBlobs(mirror, files)) {
    let text = '';
    for await (const piece of content) {
      // The service goes on answering while it reads.
      await nextTurn();
      text = text.slice(-OVERLAP) + piece.toString('latin1');
      if (holdsOneOf(working, text)) throw refusal(file.path || 'the message of a commit');
    }
  }
}

/** What an agent says of its work is kept and shown too. */
export function assertSaysNoToken(control: ControlStore, summary: string | null): void {
  if (holdsOneOf(workingTokenHashes(control), summary ?? '')) throw refusal('the summary');
}

function refusal(where: string): AppError {
  return new AppError(
    'conflict',
    `The work holds an access token for this service, in ${where}. Whoever reads it could act with it.`,
    { reason: 'holds_token', where },
    'Take it out of the summary and of every commit of the branch, then submit the work again. If it was pushed, it has to be revoked, too.',
  );
}

function holdsOneOf(working: ReadonlySet<string>, text: string): boolean {
  return text.matchAll(TOKEN).some(([prefix, secret]) => working.has(hashToken(prefix + secret)));
}
