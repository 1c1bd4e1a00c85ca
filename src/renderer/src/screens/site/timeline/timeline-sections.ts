/*
 * Pairs each panel of the timeline with its title in one fixed order. It stores the components
 * themselves, not rendered elements, so whatever walks the list renders them with the props of a
 * lens.
 */
import type { ComponentType } from 'react';
import type { LensProps } from '../lenses.ts';
import { SiteAlerts } from './alerts/site-alerts.tsx';
import { NextActions } from './next-actions/next-actions.tsx';
import { TimelineNotesPanel } from './notes/timeline-notes-panel.tsx';
import { PageChanges } from './page-changes/page-changes.tsx';
import { ReleaseProposalsPanel } from './proposals/release-proposals-panel.tsx';
import { ReleaseList } from './releases/release-list.tsx';
import { SearchBreakdown } from './searches/search-breakdown.tsx';
import { OrganicTraffic } from './traffic/organic-traffic.tsx';

interface TimelineSection {
  /** Stands in the list that leads to it. */
  title: string;
  /**
   * Takes the same props as a lens, so one loop can render an entry without knowing which panel it
   * is. A panel that needs more than those has to get it itself.
   */
  Content: ComponentType<LensProps>;
}

/** What explains the chart, and acts on it, from top to bottom. */
export const TIMELINE_SECTIONS: readonly TimelineSection[] = [
  { title: 'Search breakdown', Content: SearchBreakdown },
  { title: 'Organic search traffic', Content: OrganicTraffic },
  { title: 'Alerts and checks', Content: SiteAlerts },
  { title: 'Page changes', Content: PageChanges },
  { title: 'Releases from Git', Content: ReleaseProposalsPanel },
  { title: 'Notes', Content: TimelineNotesPanel },
  { title: 'Releases and verdicts', Content: ReleaseList },
  { title: 'Next actions', Content: NextActions },
];
