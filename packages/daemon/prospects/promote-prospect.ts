import { promoteProspectToClient } from '#engine/storage/workspace/promote-prospect.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { noteCode } from '../repositories/note-code.ts';
import type { ServiceContext } from '../service-context.ts';
import { followSettings } from '../sites/follow-settings.ts';
import { requireSite } from '../sites/require-site.ts';
import { givenName } from '../sites/save-site.ts';
import { storedSettings } from '../sites/site-settings.ts';

/** Makes a prospect a client's site, with the same rules for its settings as on any other site. */
export async function promoteProspect(
  service: ServiceContext,
  { siteUid, name, repoPath, ...input }: DaemonInput<'prospect.promote'>,
): Promise<SiteRow> {
  const { workspace } = service.stores;
  const site = requireSite(workspace, { siteUid });
  const client = promoteProspectToClient(workspace, siteUid, {
    ...input,
    name: name === undefined ? undefined : givenName(name),
    repoPath: repoPath === undefined ? undefined : storedSettings({ repoPath }, site).repo_path,
  });
  followSettings(service, client);
  await noteCode(service.stores, [client]);
  return client;
}
