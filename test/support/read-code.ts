import { openRepository } from '#daemon/repositories/open-repository.ts';
import { runGit } from '#daemon/repositories/run-git.ts';
import type { SiteCode } from '#daemon/repositories/site-code.ts';

/** What git answers about the repository of a site. */
export async function readCode(code: SiteCode, ...args: string[]): Promise<string> {
  using repository = await openRepository(code);
  return await runGit(repository.place, ...args);
}
