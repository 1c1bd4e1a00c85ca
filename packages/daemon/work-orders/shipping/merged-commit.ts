import { z } from 'zod';
import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { remoteAddress } from '../../repositories/ask-origin.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { codeOf } from '../../repositories/note-code.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { askGithub, githubRepository } from '../../sources/github/ask-github.ts';

const pullRequestSchema = z.object({ merged: z.boolean(), merge_commit_sha: z.string().nullable() });

const BY_HAND = 'Enter the merged commit instead.';

/** What a pull request was merged as. Only those of the site's own repository tell anything of it. */
export async function mergedCommit(service: ServiceContext, site: SiteRow, prUrl: string): Promise<string> {
  const repository = githubRepository(prUrl);
  const number = /\/pull\/(\d+)(?:[/?#]|$)/.exec(prUrl)?.[1];
  if (!repository || !number) {
    throw refused('Only pull requests on GitHub can be looked up.', 'not_github');
  }
  const own = await ownRepository(service, site);
  if (own?.toLowerCase() !== repository.toLowerCase()) {
    throw refused("The pull request isn't in the site's own repository.", 'other_repository');
  }
  const { merged, merge_commit_sha: commit } = await askGithub(
    service.http,
    repository,
    `pulls/${number}`,
    pullRequestSchema,
  ).catch((error) => {
    // Most clients' repositories are private.
    if (!(error instanceof AppError) || error.details.reason !== 'github_hidden') throw error;
    throw new AppError(error.code, error.message, error.details, BY_HAND);
  });
  if (merged && commit) return commit;
  throw new AppError(
    'conflict',
    'The pull request is not merged yet.',
    { reason: 'not_merged' },
    'Merge it first.',
  );
}

/** As "owner/name", from where the site's repository came from, or from its settings. */
async function ownRepository({ stores }: Stored, site: SiteRow): Promise<string | null> {
  const code = await codeOf(stores, site);
  // An agent could have it lead to a repository of its own, where anything can be merged.
  const origin = code && (await remoteAddress(code).catch(nullIfUnread));
  return (origin && githubRepository(origin)) ?? getSiteVerification(stores.control, site.site_uid).ciRepo;
}

function nullIfUnread(error: unknown): null {
  if (error instanceof GitFailure) return null;
  throw error;
}

function refused(message: string, reason: string): AppError {
  return new AppError('conflict', message, { reason }, BY_HAND);
}
