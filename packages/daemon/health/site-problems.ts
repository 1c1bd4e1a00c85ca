import { isAlertKind } from '#shared/alert-kinds.ts';
import type { SiteHealthProblem } from '#shared/daemon-registry/outputs/site-health.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import { type InboxItem, readInbox } from '../inbox/read-inbox.ts';
import type { ServiceContext } from '../service-context.ts';

const FAILED: readonly TriageKind[] = ['run_failed', 'job_failed'];

/** What has stopped or failed, and the alerts that stand open, by site, unless the owner has put them aside in the Inbox. */
export async function listSiteProblems(service: ServiceContext): Promise<Map<string, SiteHealthProblem[]>> {
  const problems = (await readInbox(service)).filter(isProblem);
  const bySite = Map.groupBy(problems, ({ condition }) => condition.site_uid!);
  return new Map(
    [...bySite].map(([siteUid, own]) => [
      siteUid,
      own.map(({ condition: { id: key, kind, title, detail, severity, focus = null } }) => ({
        key,
        kind,
        label: INBOX_KINDS[kind].label,
        title,
        detail,
        severity,
        // What leads to an alert is for its card.
        focus: isAlertKind(kind) ? null : focus,
      })),
    ]),
  );
}

function isProblem({ view, condition }: InboxItem): boolean {
  const { site_uid, kind, severity, paused, isToldElsewhere } = condition;
  const hasEnded = INBOX_KINDS[kind].dataStopped || FAILED.includes(kind);
  const isAlert = isAlertKind(kind) && severity !== 'info';
  return (
    (view === 'open' || isToldElsewhere === true) && site_uid !== null && (hasEnded || isAlert) && !paused
  );
}
