/*
 * Turns the current destination into a list of words, from the broad area to the narrow one.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { plural } from '../components/format/figures.ts';
import { settingsGroupInfo } from '../screens/settings/groups.ts';
import { SITE_LENS_TITLES } from '../screens/site/site-lenses.ts';
import type { Whereabouts } from './whereabouts.ts';

/** Where the owner is, in words. The sites are absent until they have arrived. */
export function breadcrumbOf(
  { destination, siteLens, settingsGroup }: Whereabouts,
  activeSite: Pick<PortfolioRow, 'name'> | undefined,
  sites: readonly unknown[] | undefined,
): string[] {
  switch (destination) {
    case 'portfolio':
      // An empty array counts as arrived and yields a count of zero; only undefined leaves
      // "Portfolio" alone.
      return ['Portfolio', ...(sites ? [plural(sites.length, 'Site')] : [])];
    case 'site':
      // The fallback covers a site that is not known yet as well as none.
      return ['Site', activeSite?.name ?? 'No Site', SITE_LENS_TITLES[siteLens]];
    case 'settings':
      return ['Settings', settingsGroupInfo(settingsGroup).title];
    case 'inbox':
      return ['Workspace', 'Inbox'];
    case 'prospects':
      return ['Workspace', 'Prospects'];
  }
}
