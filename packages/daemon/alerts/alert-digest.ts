/*
 * Sums up what happened to alerts in a span of time, together with the open alerts that still need
 * a decision. The span starts at a given time, at the last digest, or at a fallback of some days
 * back. Events in it are grouped into opened, worsened and ended, and a headline is written from
 * those groups. What awaits a decision comes from the same conditions and decisions as the Inbox,
 * not from the events.
 */
import { getAuthority } from '#engine/storage/control/authority.ts';
import { all } from '#engine/storage/query.ts';
import { lastDigestAt } from '#engine/storage/workspace/alert-deliveries.ts';
import type { AlertEventRow } from '#engine/storage/workspace/alert-events.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import { listInboxDecisions } from '#engine/storage/workspace/inbox-decisions.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DigestItem, DigestSummary } from '#shared/daemon-registry/outputs/alerts.ts';
import { DAY_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { LOCALE, plainDateTime } from '#shared/plain-date.ts';
import { plural } from '#shared/plain-number.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { decisionOn } from '../conditions/decisions.ts';
import type { Stored } from '../service-context.ts';
import { alertConditions } from './alert-conditions.ts';
import { alertInboxKey, alertTarget } from './alert-key.ts';
import { alertSettings } from './alert-settings.ts';
import { WORST_FIRST } from './save-judgement.ts';

type Named<Row> = Row & { site_name: string };

/** How far a digest looks back when there was none before it, or none that reached the owner. */
const MOST_DAYS_BACK = 7;
/** A notification has room for few. */
const MOST_NAMED = 3;
const LIST = new Intl.ListFormat(LOCALE);

/** What happened to alerts since a time, and which ones still wait for the owner. */
export function alertDigest({ stores }: Stored, since?: string): DigestSummary {
  // Taken once, so that the look back and the end of the span rest on the same moment.
  const now = isoUtcNow();
  return digestOf({ stores }, since === undefined ? sinceLastDigest({ stores }, now) : instant(since), now);
}

/** The digest that was made at a time. It goes on from the one before it. */
export function digestBefore({ stores }: Stored, until: string): DigestSummary {
  // Serves twice: as the limit for finding the digest before, and as the start when there is none.
  const earliest = daysBefore({ stores }, until, MOST_DAYS_BACK);
  return digestOf({ stores }, lastDigestAt(stores.workspace, earliest, until) ?? earliest, until);
}

function digestOf({ stores }: Stored, since: string, until: string): DigestSummary {
  const events = eventsBetween(stores.workspace, since, until);
  // Keeps one item for each alert. Events come oldest first and a later one replaces the earlier
  // under the same key, so an alert that opened and then returned counts once, with its latest
  // time and text.
  const latest = (...kinds: AlertEventRow['event'][]) => {
    const matching = events.filter(({ event }) => kinds.includes(event));
    return [
      ...new Map(
        matching.map((event) => [event.alert_key, itemOf(event, event.at, event.data_json)]),
      ).values(),
    ];
  };
  // The groups are made independently: an alert that opened and cleared within the span is in both
  // opened and cleared.
  const opened = latest('opened', 'returned');
  const worsened = latest('worsened');
  const cleared = latest('cleared', 'recovered');
  // Alerts that wait for a decision do not count here. A digest can be empty and still list some
  // under needsDecision.
  const empty = opened.length + worsened.length + cleared.length === 0;
  const { timeZone } = alertSettings(stores.control);
  const start = plainDateTime(since, { timeZone });
  return {
    since,
    until,
    opened,
    worsened,
    cleared,
    needsDecision: undecided(stores.workspace, until).map((alert) =>
      itemOf(alert, alert.opened_at, alert.evidence_json),
    ),
    empty,
    headline: empty
      ? `No alert opened, got worse or ended since ${start}.`
      : `Since ${start}, ${happened({ opened, 'got worse': worsened, ended: cleared })}.`,
  };
}

/** "2 alerts opened: Site down (Fern) and Traffic drop (Moss); 1 alert ended: Site down (Fern)" */
function happened(groups: Record<string, DigestItem[]>): string {
  // The keys of the groups are the very words of the sentence, and their order is its order.
  // Groups without items are skipped. Five opened alerts name the three worst and end with "2
  // more".
  return Object.entries(groups)
    .filter(([, items]) => items.length > 0)
    .map(([what, items]) => {
      // Sorts a copy, since the same arrays are also returned in the digest. Alerts of equal
      // severity keep their order.
      const worstFirst = items.toSorted(
        (one, other) => WORST_FIRST.indexOf(one.severity) - WORST_FIRST.indexOf(other.severity),
      );
      const named = worstFirst.slice(0, MOST_NAMED).map(({ label, siteName }) => `${label} (${siteName})`);
      const unnamed = items.length - named.length;
      const names = LIST.format(unnamed > 0 ? [...named, `${unnamed} more`] : named);
      return `${plural(items.length, 'alert')} ${what}: ${names}`;
    })
    .join('; ');
}

/**
 * Needs digests switched on and at least one channel to carry them. Otherwise it looks back one
 * day rather than for a last digest.
 */
function sinceLastDigest({ stores }: Stored, now: string): string {
  const { digest, desktop, webhook } = alertSettings(stores.control);
  // Where no digests are sent, the last day takes the place of the time since.
  if (!digest.enabled || !(desktop.enabled || webhook.enabled)) return daysBefore({ stores }, now, 1);
  const earliest = daysBefore({ stores }, now, MOST_DAYS_BACK);
  return lastDigestAt(stores.workspace, earliest) ?? earliest;
}

/** Or when the workspace was made, if that was in between. */
function daysBefore({ stores }: Stored, time: string, days: number): string {
  const { created_at: madeAt } = getAuthority(stores.control)!;
  const then = isoUtcNow(new Date(Date.parse(time) - days * DAY_MS));
  // Compares the times as text, which works because they share one format that sorts by time.
  // Seven days before 10 January is 3 January; a workspace made on 5 January moves that to the
  // 5th, while one made after the 10th leaves the 3rd.
  return then < madeAt && madeAt < time ? madeAt : then;
}

/**
 * The start is excluded and the end included, so an event right on the border of two consecutive
 * digests is told in only one of them. The id settles the order of events with the same time, on
 * which the choice of the latest event rests.
 */
function eventsBetween({ db }: WorkspaceStore, since: string, until: string): Named<AlertEventRow>[] {
  return all(
    db,
    `SELECT alert_events.*, sites.name AS site_name FROM alert_events JOIN sites USING (site_uid)
     WHERE at > :since AND at <= :until AND ${NOT_BEING_PURGED} ORDER BY at, id`,
    { since, until },
  );
}

/** The alerts that stand open in the Inbox, worst first. */
function undecided(workspace: WorkspaceStore, now: string): Named<AlertRow>[] {
  const sites = new Map(listSites(workspace).map((site) => [site.site_uid, site]));
  const decisions = listInboxDecisions(workspace);
  // Without a decision the optional chain gives undefined, which is not null, so the alert waits.
  // A decision whose lapsed is null still holds and takes the alert out; one that has lapsed lets
  // it wait again.
  const waiting = alertConditions(workspace, sites).filter(
    (condition) => decisionOn(condition, decisions.get(condition.id), new Date(now))?.lapsed !== null,
  );
  const keys = new Set(waiting.map(({ id }) => id));
  const open = all<Named<AlertRow>>(
    workspace.db,
    `SELECT alerts.*, sites.name AS site_name FROM alerts JOIN sites USING (site_uid) WHERE state = 'open'
     ORDER BY CASE severity WHEN 'high' THEN 1 WHEN 'medium' THEN 2 ELSE 3 END, opened_at DESC`,
  );
  // Conditions do not carry the alert's row, so the open alerts are read once more and matched by
  // their Inbox key. The order of the query survives the filter.
  return open.filter(({ alert_key }) => keys.has(alertInboxKey(alert_key)));
}

/**
 * Serves events and alerts alike. They keep their time and evidence under different column names,
 * so the caller hands over both.
 */
function itemOf(
  { alert_key: key, site_uid: siteUid, site_name: siteName, kind, severity }: Named<AlertEventRow | AlertRow>,
  at: string,
  data: string,
): DigestItem {
  return {
    key,
    siteUid,
    siteName,
    kind,
    label: INBOX_KINDS[kind].label,
    severity,
    summary: JSON.parse(data).summary,
    at,
    target: alertTarget(key, siteUid),
  };
}

/**
 * Brings the caller's time into the stored format, as it is compared with stored times as text. A
 * time with another offset would otherwise sort wrongly.
 */
function instant(text: string): string {
  const time = Date.parse(text);
  if (!Number.isNaN(time)) return isoUtcNow(new Date(time));
  throw new AppError('invalid_input', 'Give a time such as 2026-12-08T08:00:00Z.', { field: 'since' });
}
