import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { listSites, type SiteRow, updateSiteRepo } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { findRepositories, type Repository } from './find-repositories.ts';
import { noteCode } from './note-code.ts';

type Matches = DaemonOutput<'sites.matchRepos'>;
type Match = Matches['matches'][number];

/** Finds the repository of each site by the domain that it names. With `apply`, links it in place of any other. */
export async function matchRepositories(
  stores: WorkspaceManager,
  folders: readonly string[],
  apply: boolean,
): Promise<Matches> {
  const { workspace } = stores;
  const repositories: Repository[] = [];
  for (const folder of folders) {
    repositories.push(...(await findRepositories(wholePath(folder, 'searchDirs'))));
  }
  const sites = listSites(workspace);
  const matches = sites.flatMap((site) => matchOf(site, repositories) ?? []);
  if (!apply) return { matches, applied: 0 };
  const linked = joinWrites(workspace.db, () =>
    matches.flatMap((match) => {
      const site = sites.find(({ site_uid }) => site_uid === match.siteUid)!;
      return link(workspace, site, match) ?? [];
    }),
  );
  await noteCode(stores, linked);
  return { matches, applied: linked.length };
}

/** The repository that states the domain, or else one whose folder is named after it; of several, the first whole one. */
export function repositoryOf(domain: string, repositories: readonly Repository[]) {
  const candidates = repositories.flatMap((repository) => {
    const named = repository.domains.find((each) => each.domain === domain);
    return named ? [{ repository, namedBy: named.namedBy }] : [];
  });
  const rank = ({ repository: { isFurther }, namedBy }: (typeof candidates)[number]) =>
    (isFurther ? 2 : 0) + (namedBy === 'folder name' ? 1 : 0);
  return candidates.sort((a, b) => rank(a) - rank(b))[0] ?? null;
}

function matchOf(site: SiteRow, repositories: readonly Repository[]): Match | null {
  const named = repositoryOf(site.domain, repositories);
  if (!named) return null;
  return {
    siteUid: site.site_uid,
    siteSlug: site.slug,
    domain: site.domain,
    repoPath: named.repository.path,
    framework: named.repository.framework,
    matchedVia: named.namedBy,
  };
}

/** Null where that changes nothing. */
function link(workspace: WorkspaceStore, site: SiteRow, { repoPath, framework }: Match): SiteRow | null {
  if (site.repo_path === repoPath && site.has_repo === 1) return null;
  // The site's folder was one of the other repository.
  const folder = site.repo_path === repoPath ? {} : { appSubdir: '' };
  return updateSiteRepo(workspace, site.site_uid, {
    repoPath,
    ...(framework !== null && { framework }),
    ...folder,
  });
}
