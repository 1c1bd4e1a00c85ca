/*
 * Turns the open alerts into conditions for the Inbox. The caller's map of sites decides which
 * alerts take part, and the wording comes from the evidence stored with each alert. Where that
 * evidence lacks a headline, a title is put together from the alert's kind and its address.
 */
import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { type Condition, condition } from '../conditions/condition.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { alertInboxKey } from './alert-key.ts';

export function alertConditions({ db }: WorkspaceStore, sites: ReadonlyMap<string, SiteRow>): Condition[] {
  return all<AlertRow>(db, `SELECT * FROM alerts WHERE state = 'open'`).flatMap((alert) => {
    const site = sites.get(alert.site_uid);
    // An alert whose site is not in the map is left out; flatMap drops the empty array.
    if (!site) return [];
    const { headline, summary, notAfter, host, url } = safeJsonObject(alert.evidence_json);
    // Alerts that opened before there were headlines have none until they are judged again.
    const about = String(host ?? url ?? site.domain).replace(/^https?:\/\/|\/$/g, '');
    // The id stays the same when an alert comes back, while the occurrence goes up. That tells a
    // returned alert from its earlier round.
    return condition(site, {
      id: alertInboxKey(alert.alert_key),
      kind: alert.kind,
      severity: alert.severity === 'low' ? 'info' : alert.severity,
      title: typeof headline === 'string' ? headline : `${INBOX_KINDS[alert.kind].label}: ${about}`,
      detail: typeof summary === 'string' ? summary : '',
      // The summary names the day by the site's time zone, and so must this.
      due_date: typeof notAfter === 'string' ? dayOfSite(site, new Date(notAfter)) : null,
      occurrence: String(alert.occurrence),
      focus: inboxFocus.alert(alert.alert_key),
    });
  });
}
