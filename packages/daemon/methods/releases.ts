import { manageRelease } from '../releases/manage-release.ts';
import type { Handlers } from '../server/handler.ts';

export const releaseHandlers = {
  'releases.list': ({ siteUid }, { storeWork }) => storeWork.read('siteReleases', siteUid),
  'releases.manage': (request, service, caller) => manageRelease(service, request, caller),
} satisfies Partial<Handlers>;
