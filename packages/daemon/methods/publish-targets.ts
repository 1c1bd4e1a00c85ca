import { publications } from '../publishing/publications.ts';
import { publishReport } from '../publishing/publish-report.ts';
import { publishTargets, removePublishTarget, savePublishTarget } from '../publishing/publish-targets.ts';
import { unpublishReport } from '../publishing/unpublish-report.ts';
import type { Handlers } from '../server/handler.ts';

export const publishTargetHandlers = {
  'publishTargets.list': async (_input, service) => ({ targets: await publishTargets(service) }),
  'publishTargets.save': async (input, service) => ({ target: await savePublishTarget(service, input) }),
  'publishTargets.delete': async ({ id }, service) => ({ deleted: await removePublishTarget(service, id) }),
  'reports.publish': (input, service) => publishReport(service, input),
  'reports.publications': (input, { stores: { workspace } }) => ({
    publications: publications(workspace, input?.siteUid ?? null, input?.includeUnpublished ?? false),
  }),
  'reports.unpublish': ({ reportId }, service) => unpublishReport(service, reportId),
} satisfies Partial<Handlers>;
