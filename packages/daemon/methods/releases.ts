import { listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { acceptProposal, proposedReleases } from '../releases/git/proposed-releases.ts';
import { scanRepositories } from '../releases/git/scan-repositories.ts';
import { manageRelease } from '../releases/manage-release.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

export const releaseHandlers = {
  'releases.list': ({ siteUid }, { storeWork }) => storeWork.read('siteReleases', siteUid),
  'releases.manage': (request, service, caller) => manageRelease(service, request, caller),
  'releases.proposals': (input, { stores: { workspace } }) =>
    proposedReleases(workspace, sitesNamed(workspace, input?.siteUid)),
  'releases.scanGit': async (input, { stores }) => {
    const { workspace } = stores;
    const sites = sitesNamed(workspace, input?.siteUid);
    await scanRepositories({ stores }, sites);
    return proposedReleases(workspace, sites);
  },
  'releases.acceptProposal': (input, { stores }) => ({ release: acceptProposal(stores, input) }),
} satisfies Partial<Handlers>;

function sitesNamed(workspace: WorkspaceStore, siteUid: string | undefined) {
  return siteUid ? [requireSite(workspace, { siteUid })] : listSites(workspace);
}
