import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDate } from '#shared/plain-date.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';

/** The prospects that were to be decided on by now. */
export function prospectConditions(sites: ReadonlyMap<string, SiteRow>, now: Date): Condition[] {
  return [...sites.values()].flatMap((site) => {
    const { client_group, prospect_expires_at: due } = site;
    if (client_group !== 'prospect' || due === null || !(Date.parse(due) <= now.getTime())) return [];
    return condition(site, {
      id: `prospect:${site.site_uid}`,
      kind: 'prospect_expired',
      severity: 'info',
      title: `Decide on ${site.name}`,
      detail: `You wanted to decide by ${plainDate(due, { timeZone: workspaceTimeZone() })}.`,
      due_date: due,
      occurrence: due,
      focus: inboxFocus.prospect(site.site_uid),
    });
  });
}
