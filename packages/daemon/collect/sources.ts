import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { ServiceContext } from '../service-context.ts';
import { analytics } from './analytics/analytics.ts';
import { visitsAreDue } from './analytics/visits-due.ts';
import type { Collector } from './collector.ts';
import { pageSpeed } from './page-speed.ts';
import { searchConsole } from './search-console/search-console.ts';
import { searchesAreDue } from './search-console/searches-due.ts';

export interface FreeSource {
  collector: Collector;
  /**
   * Whether there may be something new between two snapshots, for which nobody outside is asked. Without it the source
   * is read with the snapshots only.
   */
  isDue?: (service: ServiceContext, site: SiteRow) => boolean;
  /** It can tell nothing of a site whose home page doesn't answer. */
  needsHomePage?: boolean;
}

/** All outside services whose figures cost nothing, in the order in which a snapshot asks them. */
export const SOURCES: readonly FreeSource[] = [
  { collector: searchConsole, isDue: searchesAreDue },
  { collector: analytics, isDue: visitsAreDue },
  { collector: pageSpeed, needsHomePage: true },
];
