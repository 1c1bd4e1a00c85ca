import { isAlertKind } from '#shared/alert-kinds.ts';
import type { SiteHealthProblem } from '#shared/daemon-registry/outputs/site-health.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import type { InboxItem } from '../inbox/read-inbox.ts';

const FAILED: readonly TriageKind[] = ['run_failed', 'job_failed'];

/** What has stopped or failed, and the alerts that stand open, by site, unless the owner has put them aside in the Inbox. */
export function siteProblems(inbox: readonly InboxItem[]): Map<string, SiteHealthProblem[]> {
  const bySite = Map.groupBy(inbox.filter(isProblem), ({ condition }) => condition.site_uid!);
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

/** Why no site is being watched, so that what was last seen of them may no longer hold. Null while they are. */
export function whyUnwatched(inbox: readonly InboxItem[]): string | null {
  const reason = inbox.find(({ condition: { id } }) =>
    ['scheduler', 'clock', 'job:workspace:alert_checks'].includes(id),
  );
  return reason ? reason.condition.title : null;
}

function isProblem({ view, condition }: InboxItem): boolean {
  const { site_uid, kind, severity, paused, isToldElsewhere } = condition;
  const hasEnded = INBOX_KINDS[kind].dataStopped || FAILED.includes(kind);
  const isAlert = isAlertKind(kind) && severity !== 'info';
  return (
    (view === 'open' || isToldElsewhere === true) && site_uid !== null && (hasEnded || isAlert) && !paused
  );
}
