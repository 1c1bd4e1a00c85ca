import { askGit } from '#daemon/repositories/git-process.ts';
import { openRepository } from '#daemon/repositories/open-repository.ts';
import type { SiteCode } from '#daemon/repositories/site-code.ts';

/** What git answers about the repository of a site. */
export async function readCode(code: SiteCode, ...args: string[]): Promise<string> {
  using repository = await openRepository(code);
  return await askGit(repository.place, args);
}
