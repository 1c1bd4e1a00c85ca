import type { WorkOrderSubmissionRow } from '#engine/storage/control/work-order-submissions.ts';
import { runGit } from '../../repositories/run-git.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import { readBlobs } from '../repository/read-blobs.ts';
import { changedFiles } from '../repository/submitted-change.ts';

/** What git has in place of a file that Git LFS keeps. */
const POINTER = 'version https://git-lfs.github.com/spec/v1\n';

/**
 * The files that Git LFS keeps and that the host may lack. They are sent when their branch is pushed from the code folder.
 * Here it never is: Git LFS would go by settings that an agent can write.
 */
export async function lfsFilesLeftBehind(
  code: SiteCode,
  works: readonly Pick<WorkOrderSubmissionRow, 'base_commit' | 'head_commit'>[],
): Promise<string[]> {
  const left = new Set<string>();
  for (const { base_commit: base, head_commit: head } of works) {
    if (!base || !head) continue;
    if (await runGit(code, 'for-each-ref', '--contains', head, 'refs/remotes/origin')) continue;
    const files = (await changedFiles(code, base, head)).filter(({ mode }) => mode.startsWith('100'));
    const paths = files.map(({ path }) => path).values();
    for await (const content of readBlobs(
      code,
      files.map(({ after }) => after!),
    )) {
      const path = paths.next().value!;
      if (content.toString('latin1', 0, POINTER.length) === POINTER) left.add(path);
    }
  }
  return [...left];
}
