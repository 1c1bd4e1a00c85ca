/*
 * Chooses one next step for each site of the portfolio from its health, its clicks and its row,
 * and sorts the sites by urgency. `nextStep` tries the cases from rank 0 to rank 8 and returns at
 * the first that fits, so the order of its conditions is itself the order of urgency. Steps of
 * equal rank are sorted by weight and then by name. The comparison must cover the same sites,
 * since a site it doesn't know can't show a change in clicks.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { isAlertKind } from '#shared/alert-kinds.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import type { SiteHealth } from '#shared/daemon-registry/outputs/site-health.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { plural } from '../../../components/format/figures.ts';
import type { PortfolioComparison } from './compare-portfolio.ts';
import type { PeriodDays } from './portfolio-view.ts';
import type { HealthByUid } from './select-portfolio.ts';
import { byName } from './sort-portfolio.ts';

/** The one thing to do next for a site. */
export interface PortfolioPriority {
  row: PortfolioRow;
  /** The most urgent first */
  rank: number;
  reason: string;
  /** The words on its button */
  action: string;
  target: InboxTarget;
  /** Among steps of one rank the heaviest comes first. */
  weight: number;
}

/**
 * The steps are built from a uid; `portfolioPriorities` adds the row.
 */
type Step = Omit<PortfolioPriority, 'row'>;

/** Every site with its next step, the most urgent first. */
export function portfolioPriorities(
  rows: readonly PortfolioRow[],
  health: HealthByUid,
  comparison: PortfolioComparison,
): PortfolioPriority[] {
  // `map` makes a new array, so sorting in place leaves the caller's rows alone.
  return rows
    .map((row) => ({ row, ...nextStep(row, health.get(row.site_uid), comparison) }))
    .sort((a, b) => a.rank - b.rank || b.weight - a.weight || byName(a.row, b.row));
}

export function investigationTarget(siteUid: string, days: PeriodDays): InboxTarget {
  // Only the 7-day period is named in the focus; 28 days go without one.
  return sitePlace(siteUid, 'investigation', days === 7 ? inboxFocus.investigationWeek : null);
}

function nextStep(row: PortfolioRow, health: SiteHealth | undefined, comparison: PortfolioComparison): Step {
  const { site_uid: uid, pending_actions: findings } = row;
  const { days, movements, excluded } = comparison;
  // What a property with other sites lost or won may be theirs. What the site's own pages lost has its alert.
  const isShared = row.gsc_coverage?.whoseSearches !== undefined;
  const movement = movements.get(uid);
  // Stays undefined for a site that was left out, which is not the same as 0. Turning it into 0
  // would call such a site steady instead of sending the owner to its coverage.
  const change = movement && (isShared ? 0 : movement.change);
  const hasLost = change !== undefined && change < 0;

  // Nothing else is worth weighing while data or the site itself has stopped, so even a large loss
  // of clicks waits.
  if (health?.state === 'stopped') return revive(uid, health);
  // A loss tells more than the alert about it.
  const urgent = health?.problems.find(
    ({ kind, severity }) => severity === 'high' && isAlertKind(kind) && !(kind === 'traffic_drop' && hasLost),
  );
  if (urgent) {
    return {
      rank: 1,
      reason: urgent.label,
      action: 'Review',
      target: sitePlace(uid, 'timeline', urgent.key),
      weight: 0,
    };
  }
  // Comes before the general attention state: a site with a medium alert and 28 lost clicks is
  // shown for its clicks.
  if (hasLost) {
    return {
      rank: 2,
      reason: `Down ${plural(-change, 'click')} in ${days} days`,
      action: 'Investigate',
      target: investigationTarget(uid, days),
      weight: -change,
    };
  }
  if (health?.state === 'attention') return attend(uid, health);
  if (row.has_active_freeze || row.active_freeze_until) {
    const until = row.active_freeze_until;
    return {
      rank: 4,
      reason: until ? `Frozen until ${formatCalendarDate(until)}` : 'Release freeze active',
      action: 'Review release',
      target: sitePlace(uid, 'timeline'),
      weight: 0,
    };
  }
  if (findings > 0) {
    return {
      rank: 5,
      reason: plural(findings, 'crawl finding'),
      action: 'Review',
      target: sitePlace(uid, 'opportunities'),
      weight: findings,
    };
  }
  // Must precede the test for a missing change, which would otherwise take a site without a
  // property and hide the setting that helps.
  if (row.gsc_coverage?.state === 'no_property') {
    const focus = inboxFocus.setting('gsc_property');
    return {
      rank: 6,
      reason: 'No Search Console property',
      action: 'Link property',
      target: { view: 'settings', tab: 'profile', siteUid: uid, focus },
      weight: 0,
    };
  }
  // The fallback words are for a row that the comparison was not given.
  if (change === undefined) {
    return {
      rank: 7,
      reason: excluded.get(uid) ?? 'Outside this comparison',
      action: 'Check coverage',
      target: sitePlace(uid, 'timeline', inboxFocus.check('search_console')),
      weight: 0,
    };
  }
  // Here `change` is 0 or more, as losses and unknown changes have returned above. The largest
  // gains come first, and a shared property weighs 0.
  return {
    rank: 8,
    reason: isShared ? 'Shared property' : change > 0 ? `Up ${plural(change, 'click')}` : 'Clicks steady',
    action: 'Find opportunities',
    target: sitePlace(uid, 'opportunities'),
    weight: change,
  };
}

/**
 * The first stopped check gives the words. A target in the settings decides the button even when
 * the site is down.
 */
function revive(uid: string, { checks }: SiteHealth): Step {
  const check = checks.find(({ state }) => state === 'stopped');
  const isDown = check?.key === 'answering';
  const target = check?.target ?? sitePlace(uid, 'timeline');
  return {
    rank: 0,
    reason: isDown ? 'Site not responding' : check ? `${check.label} stopped` : 'Data stopped',
    action: target.view === 'settings' ? 'Open settings' : isDown ? 'Check site' : 'Check source',
    target,
    weight: isDown ? 1 : 0,
  };
}

function attend(uid: string, { checks, problems: [problem] }: SiteHealth): Step {
  const check = checks.find(({ state }) => state === 'attention');
  // The key of an alert's entry is also the focus of its card.
  const focus = problem && isAlertKind(problem.kind) ? problem.key : problem?.focus;
  // A check without a target still leads to the first problem's focus. With no problem either,
  // `focus` is undefined and `sitePlace` makes it null.
  const target = check?.target ?? sitePlace(uid, 'timeline', focus);
  return {
    rank: 3,
    reason: check
      ? `${check.label} ${check.paused ? 'paused' : 'needs attention'}`
      : (problem?.label ?? 'Needs attention'),
    action: target.view === 'settings' ? 'Open settings' : 'Review',
    target,
    weight: 0,
  };
}

function sitePlace(siteUid: string, lens: InboxSiteLens, focus: string | null = null): InboxTarget {
  return { view: 'site', siteUid, lens, focus };
}
