import { SITE_HEALTH_LABELS } from '#shared/inbox/site-health.ts';
import { formatInt, plural } from '../../components/format/figures.ts';
import { clientGroupLabel } from '../../components/format/labels.ts';
import { type GroupChoice, isFiltered, type PortfolioView } from './model/portfolio-view.ts';

/** How far the screen has come with what it shows. */
export type Readiness = 'unread' | 'loading' | 'waiting for health' | 'without health' | 'ready';

interface ShownSites {
  view: PortfolioView;
  isWeekly: boolean;
  /** The numbers of all sites, of those that are shown, and of those among them that are no prospects */
  all: number;
  shown: number;
  tracked: number;
}

const NOT_READY: Readonly<Record<Exclude<Readiness, 'ready'>, string>> = {
  unread: 'Site list unavailable',
  loading: 'Loading sites…',
  'waiting for health': 'Checking site health…',
  'without health': 'Health filter unavailable',
};

/** The line beside the title. */
export function statusLine(readiness: Readiness, sites: ShownSites): string {
  if (readiness !== 'ready') return NOT_READY[readiness];
  const { view, isWeekly, all, shown, tracked } = sites;
  const count = isWeekly
    ? plural(tracked, 'tracked site')
    : `${isFiltered(view) ? `${formatInt(shown)} of ` : ''}${plural(all, 'site')}`;
  return [
    count,
    ...(view.health === 'all' ? [] : [SITE_HEALTH_LABELS[view.health]]),
    isWeekly ? 'Prospects excluded' : '28-day site metrics',
  ].join(' · ');
}

/** What a snapshot of a group covers: "all 12 sites", "Local Clients · 3 sites" */
export function groupScope(group: GroupChoice, count: number): string {
  const sites = plural(count, 'site');
  if (group !== 'all') return `${clientGroupLabel(group)} · ${sites}`;
  return count === 1 ? sites : `all ${sites}`;
}
