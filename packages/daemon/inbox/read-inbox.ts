/*
 * Gathers the conditions from all sources into one sorted list and adds what the owner decided
 * about each. Stored conditions and the sign-in status are awaited together, then the other
 * sources are asked. Duplicates are merged before decisions are looked up by key, and open release
 * proposals are grouped after that, because grouping depends on the decisions. Each item ends up
 * in one view or in none, and the counts follow from that.
 */
import { listInboxDecisions } from '#engine/storage/workspace/inbox-decisions.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import type { InboxCounts } from '#shared/daemon-registry/outputs/inbox.ts';
import type { AuthStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import type { InboxView } from '#shared/inbox/inbox-vocabulary.ts';
import { authStatus } from '../auth/auth-status.ts';
import type { Condition } from '../conditions/condition.ts';
import { type Decision, decisionOn } from '../conditions/decisions.ts';
import { listUnfinishedJobs } from '../jobs/unfinished-jobs.ts';
import type { ServiceContext } from '../service-context.ts';
import { backupConditions } from './conditions/backup-conditions.ts';
import { jobConditions, runsOfJobs } from './conditions/job-conditions.ts';
import { groupedProposals } from './conditions/proposal-conditions.ts';
import { questionConditions } from './conditions/question-conditions.ts';
import { signInConditions } from './conditions/sign-in-conditions.ts';
import { spendConditions } from './conditions/spend-conditions.ts';
import { standstillConditions } from './conditions/standstill-conditions.ts';
import { byUrgency } from './urgency.ts';

/** A condition with what the owner has decided about it. */
export interface InboxItem {
  condition: Condition;
  /**
   * Stays filled after the decision has lapsed, although the entry is then open again.
   */
  decision: Decision | null;
  /** Null when another entry already stands for this one, so that no view shows it. */
  view: InboxView | null;
}

/** Everything that needs the owner or was put aside, the most urgent first. */
export async function readInbox(
  service: ServiceContext,
  signIns: Promise<AuthStatus> = authStatus(service),
): Promise<InboxItem[]> {
  // One moment serves the stored conditions, the decisions and the spending, so that nothing
  // expires halfway through a reading.
  const now = new Date();
  const [stored, auth] = await Promise.all([service.storeWork.read('storedConditions', now), signIns]);
  const decisions = listInboxDecisions(service.stores.workspace);
  const decided = (condition: Condition): InboxItem => {
    const decision = decisionOn(condition, decisions.get(condition.id), now);
    // Only a decision that hasn't lapsed puts an entry aside. Without any decision the comparison
    // is with undefined, which also leads to open.
    const view = decision?.lapsed === null ? decision.state : 'open';
    return { condition, decision, view: condition.isToldElsewhere ? null : view };
  };
  const items = distinct(allConditions(service, stored, auth, now)).map(decided);
  // Sorting comes last, since the grouped entries are added at the end of the list.
  return withProposalsGrouped(items, decided).sort((one, other) => byUrgency(one.condition, other.condition));
}

export function countInbox(items: readonly InboxItem[]): InboxCounts {
  const counts = { open: { high: 0, medium: 0, info: 0, total: 0 }, snoozed: 0, dismissed: 0 };
  // Items without a view are counted nowhere, so three proposals in one group add 1 to the open
  // total and not 4. Only open entries are split by severity.
  for (const { view, condition } of items) {
    if (view === 'open') {
      counts.open[condition.severity] += 1;
      counts.open.total += 1;
    } else if (view !== null) counts[view] += 1;
  }
  return counts;
}

function allConditions(
  service: ServiceContext,
  stored: Condition[],
  auth: AuthStatus,
  now: Date,
): Condition[] {
  const { stores } = service;
  const { control, dfs, workspace } = stores;
  const sites = new Map(listSites(workspace).map((site) => [site.site_uid, site]));
  const jobs = listUnfinishedJobs(control);
  // The ids of stored conditions that the jobs' own conditions already cover. They are left out
  // below, so that one failure isn't told twice.
  const toldByJobs = runsOfJobs(workspace, jobs);
  const questions = questionConditions({ stores }, sites);
  // A Work Order that waits for an answer is told of by the question.
  const isToldByQuestion = ({ kind, occurrence, focus }: Condition) =>
    kind === 'work_order_review' &&
    occurrence === 'needs_input' &&
    questions.some((question) => question.focus === focus);
  return [
    ...stored.filter((condition) => !toldByJobs.has(condition.id) && !isToldByQuestion(condition)),
    ...jobConditions({ stores }, jobs, sites),
    ...questions,
    ...spendConditions(dfs, sites, now),
    ...signInConditions({ stores }, auth, sites),
    ...backupConditions({ stores }, sites),
    ...standstillConditions(service, jobs),
  ];
}

/** Two conditions under one key are one entry, as urgent as the worse of them. */
function distinct(conditions: readonly Condition[]): Condition[] {
  const worst = new Map<string, Condition>();
  for (const condition of conditions) {
    const known = worst.get(condition.id);
    // A negative result means more urgent, so on a tie the first one stays. Of a medium and a high
    // condition under one key, whichever comes first, the one that sorts as more urgent remains.
    if (!known || byUrgency(condition, known) < 0) worst.set(condition.id, condition);
  }
  return [...worst.values()];
}

/** A site's proposed releases stand in one entry, except those that the owner put aside by themselves. */
function withProposalsGrouped(items: InboxItem[], decided: (condition: Condition) => InboxItem): InboxItem[] {
  // Looks at the view and not at the decision, so a proposal whose snooze has lapsed joins the
  // group again.
  const isLoose = ({ condition, view }: InboxItem) =>
    condition.kind === 'release_proposal' && view === 'open';
  const groups = Map.groupBy(items.filter(isLoose), ({ condition }) => condition.site_uid);
  // Grouped proposals stay in the list without a view, so each can still be found and decided on
  // by its own key. The group has a decision of its own. With three open proposals and one snoozed
  // on a site, the three are hidden behind one new entry and the fourth stays among the snoozed.
  return [
    ...items.map((item) => (isLoose(item) ? { ...item, view: null } : item)),
    ...[...groups.values()].map((own) => decided(groupedProposals(own.map(({ condition }) => condition)))),
  ];
}
