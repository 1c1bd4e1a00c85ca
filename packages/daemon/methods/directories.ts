/*
 * Lists the directory profiles of a site and hands checks on to checkDirectories.
 */
import { listDirectoryProfiles } from '#engine/storage/workspace/directory-profiles.ts';
import { checkDirectories } from '../directories/check-directories.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { requireSite } from '../sites/require-site.ts';

export const directoryHandlers = {
  'directories.list': ({ siteUid }, { stores: { workspace } }) => {
    requireSite(workspace, { siteUid });
    // roomInAnswer() is called anew for each request, and the filter it returns may leave out
    // profiles, so the list can be incomplete.
    return { profiles: listDirectoryProfiles(workspace, siteUid).filter(roomInAnswer()) };
  },
  'directories.check': (input, service) => checkDirectories(service, input),
} satisfies Partial<Handlers>;
