import { all } from '#engine/storage/query.ts';
import type { DetectorRunRow } from '#engine/storage/workspace/alert-detector-runs.ts';
import type { AlertEventRow } from '#engine/storage/workspace/alert-events.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import { listSiteCertificates } from '#engine/storage/workspace/site-certificates.ts';
import type { SiteCheckRow } from '#engine/storage/workspace/site-checks.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { ALERT_DETECTORS, type AlertDetector } from '#shared/alert-kinds.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type {
  AlertEventRecord,
  AlertList,
  AlertRecord,
  DetectorStatus,
} from '#shared/daemon-registry/outputs/alerts.ts';
import { requireSite } from '../sites/require-site.ts';
import { isWatched } from './alert-checks.ts';
import { alertInboxKey, alertTarget } from './alert-key.ts';
import type { StoredQuiet } from './detectors/judgement.ts';

const USUAL_LIMIT = 100;
/** The window draws so many of a site's latest checks. */
const CHECKS = 24;

const DETECTOR_LABELS: Readonly<Record<AlertDetector, string>> = {
  site_down: 'Site answers',
  traffic_drop: 'Search traffic',
  robots_sitemap: 'robots.txt and sitemap',
  dead_urls: 'Pages with traffic',
  certificate_expiry: 'Certificate',
};

/** Alerts with their history, and what each detector last said. For one site, also its latest checks. */
export function listAlerts(
  workspace: WorkspaceStore,
  { siteUid, state = 'all', limit = USUAL_LIMIT }: NonNullable<DaemonInput<'alerts.list'>> = {},
): AlertList {
  const site = siteUid === undefined ? null : requireSite(workspace, { siteUid });
  const sites = site ? [site] : listSites(workspace);
  return {
    alerts: findAlerts(workspace, siteUid, state, limit),
    detectors: detectorStatuses(workspace, sites),
    events: findEvents(workspace, siteUid, limit),
    checks: site ? latestChecks(workspace, site) : [],
    certificates: site ? certificatesOf(workspace, site) : [],
  };
}

/** The worst first, and of those the latest. */
function findAlerts(
  { db }: WorkspaceStore,
  siteUid: string | undefined,
  state: 'open' | 'cleared' | 'all',
  limit: number,
): AlertRecord[] {
  const rows = all<AlertRow & { slug: string; name: string }>(
    db,
    `SELECT alerts.*, slug, name FROM alerts JOIN sites USING (site_uid)
     WHERE (:siteUid IS NULL OR site_uid = :siteUid) AND (:state = 'all' OR state = :state) AND ${NOT_BEING_PURGED}
     ORDER BY state = 'cleared', CASE severity WHEN 'high' THEN 1 WHEN 'medium' THEN 2 WHEN 'low' THEN 3 ELSE 4 END,
       opened_at DESC, alert_key
     LIMIT :limit`,
    { siteUid: siteUid ?? null, state, limit },
  );
  return rows.map((row) => {
    const { summary, ...evidence } = JSON.parse(row.evidence_json);
    return {
      key: row.alert_key,
      inboxKey: alertInboxKey(row.alert_key),
      siteUid: row.site_uid,
      siteSlug: row.slug,
      siteName: row.name,
      kind: row.kind,
      detector: row.detector,
      severity: row.severity,
      state: row.state,
      firstSeenAt: row.first_seen_at,
      lastSeenAt: row.last_seen_at,
      openedAt: row.opened_at,
      clearedAt: row.cleared_at,
      occurrence: row.occurrence,
      summary,
      evidence,
      target: alertTarget(row.alert_key, row.site_uid),
    };
  });
}

function findEvents({ db }: WorkspaceStore, siteUid: string | undefined, limit: number): AlertEventRecord[] {
  const rows = all<AlertEventRow & { name: string }>(
    db,
    `SELECT alert_events.*, name FROM alert_events JOIN sites USING (site_uid)
     WHERE (:siteUid IS NULL OR site_uid = :siteUid) AND ${NOT_BEING_PURGED}
     ORDER BY at DESC, id DESC LIMIT :limit`,
    { siteUid: siteUid ?? null, limit },
  );
  return rows.map(({ id, site_uid, name, alert_key, kind, event, severity, occurrence, at, data_json }) => {
    const { summary, ...data } = JSON.parse(data_json);
    const alert = { siteUid: site_uid, siteName: name, alertKey: alert_key, kind, severity, occurrence };
    return { id, ...alert, event, at, summary, data };
  });
}

function detectorStatuses({ db }: WorkspaceStore, sites: SiteRow[]): DetectorStatus[] {
  const runs = all<DetectorRunRow>(db, 'SELECT * FROM alert_detector_runs');
  const open = all<{ site_uid: string; detector: AlertDetector }>(
    db,
    `SELECT site_uid, detector FROM alerts WHERE state = 'open'`,
  );
  const byDetector = Map.groupBy(runs, ({ site_uid, detector }) => `${site_uid} ${detector}`);
  const openByDetector = Map.groupBy(open, ({ site_uid, detector }) => `${site_uid} ${detector}`);
  return sites.flatMap((site) =>
    ALERT_DETECTORS.map((detector) => {
      const name = `${site.site_uid} ${detector}`;
      return statusOf(site, detector, byDetector.get(name)?.[0], openByDetector.get(name)?.length ?? 0);
    }),
  );
}

function statusOf(
  site: SiteRow,
  detector: AlertDetector,
  run: DetectorRunRow | undefined,
  openAlerts: number,
): DetectorStatus {
  const status = { siteUid: site.site_uid, detector, label: DETECTOR_LABELS[detector], openAlerts };
  if (!isWatched(site)) {
    const reason = 'Prospects are not watched. Make the site a client to have it checked.';
    return {
      ...status,
      status: 'cannot_run',
      reason,
      text: reason,
      evaluatedAt: null,
      ranAt: null,
      quiet: [],
    };
  }
  if (!run) {
    const text = 'Not run yet.';
    return { ...status, status: 'never', reason: null, text, evaluatedAt: null, ranAt: null, quiet: [] };
  }
  const quiet: StoredQuiet[] = JSON.parse(run.quiet_json);
  return {
    ...status,
    status: run.status,
    reason: run.reason,
    text: run.reason ?? saidBy(quiet, openAlerts),
    evaluatedAt: run.evaluated_at,
    ranAt: run.ran_at,
    quiet,
  };
}

function saidBy(quiet: StoredQuiet[], openAlerts: number): string {
  if (quiet.length > 0) return quiet.map(({ data }) => data.text).join(' ');
  if (openAlerts === 0) return 'Nothing wrong.';
  return openAlerts === 1 ? 'See its open alert.' : `See its ${openAlerts} open alerts.`;
}

/** Oldest first. */
function latestChecks({ db }: WorkspaceStore, { site_uid: siteUid }: SiteRow): AlertList['checks'] {
  const checks = all<SiteCheckRow>(
    db,
    'SELECT * FROM site_checks WHERE site_uid = :siteUid ORDER BY checked_at DESC, id DESC LIMIT :limit',
    { siteUid, limit: CHECKS },
  );
  return checks.reverse().map((check) => ({
    siteUid,
    checkedAt: check.checked_at,
    outcome: check.outcome,
    httpStatus: check.http_status,
    elapsedMs: check.elapsed_ms,
    afterWake: check.after_wake === 1,
  }));
}

function certificatesOf(
  workspace: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
): AlertList['certificates'] {
  return listSiteCertificates(workspace, siteUid).map((certificate) => ({
    siteUid,
    host: certificate.host,
    notBefore: certificate.not_before,
    notAfter: certificate.not_after,
    issuer: certificate.issuer,
    lastSeenAt: certificate.last_seen_at,
  }));
}
