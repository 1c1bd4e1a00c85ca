import type { SiteHealthState } from './inbox-vocabulary.ts';

export const SITE_HEALTH_LABELS: Readonly<Record<SiteHealthState, string>> = {
  stopped: 'Data stopped',
  attention: 'Needs attention',
  unknown: 'Unknown',
  ok: 'OK',
};

const WORST_FIRST: readonly SiteHealthState[] = ['stopped', 'attention', 'unknown', 'ok'];

/** Sorts sites with problems first. */
export function siteHealthRank(state: SiteHealthState): number {
  return WORST_FIRST.indexOf(state);
}
