import type { ReportUnpublishResult } from '#shared/daemon-registry/report-publication.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import { inTurn } from './in-turn.ts';
import { toPublication } from './list-publications.ts';
import { isStillShown } from './public-page.ts';
import {
  type PublicationRecord,
  type PublishedReport,
  publicationOf,
  storePublication,
} from './publication-records.ts';
import { removePage } from './report-host.ts';
import { requireExport } from './require-export.ts';
import { forgetLeftPlace } from './target-secrets.ts';

/** Takes a report's link down, where it was published. What didn't finish can be tried again. */
export function unpublishReport(service: ServiceContext, reportId: string): Promise<ReportUnpublishResult> {
  return inTurn(async () => {
    const { workspace } = service.stores;
    const report = requireExport(workspace, reportId);
    const before = publicationOf(report);
    if (!before) throw new AppError('not_found', 'This report was never published.', { reportId });
    const isDown = before.state === 'unpublished';
    const publication = isDown ? before : await takeDown(service, { report, publication: before });
    const [problem] = publication.warnings;
    return {
      publication: toPublication(workspace, { report, publication }),
      detail:
        publication.state === 'unpublished'
          ? `The report is no longer on ${before.targetName}. Its link shows nothing any more.`
          : `The report could not be taken down fully, so its link may still work. ${problem}`,
    };
  });
}

/** Answers what became of it, which is stored then. The caller has waited for its turn. */
export async function takeDown(
  service: ServiceContext,
  { report, publication }: PublishedReport,
): Promise<PublicationRecord> {
  const { workspace } = service.stores;
  // Before anything is done: should the service end in between, no later publication must put the page up again.
  const warnings = ['It is being taken down. If that was interrupted, unpublish it again.'];
  storePublication(workspace, report.id, { ...publication, isLeaving: true, warnings });
  const problem = await remove(service, { report, publication });
  const after: PublicationRecord =
    problem === null
      ? { ...publication, state: 'unpublished', unpublishedAt: isoUtcNow(), warnings: [] }
      : { ...publication, state: 'unpublish_incomplete', warnings: [problem] };
  storePublication(workspace, report.id, after);
  if (problem === null) await forgetLeftPlace(service, publication.targetId, publication.place);
  return after;
}

async function remove(
  service: ServiceContext,
  { report: { title }, publication }: PublishedReport,
): Promise<string | null> {
  try {
    await removePage(service, publication);
  } catch (error) {
    return plainErrorMessage(error);
  }
  const { url, sha256, targetName } = publication;
  if (!(await isStillShown(service.http, { url, title, sha256 }))) return null;
  const { host } = new URL(url);
  return `It is deleted from ${targetName}, but ${host} still shows it, perhaps from a cache. Try again later.`;
}
