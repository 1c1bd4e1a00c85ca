import type { ComponentType } from 'react';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { AiVisibilityLens } from './ai-visibility/ai-visibility-lens.tsx';
import { HistoryLens } from './history/history-lens.tsx';
import { HistoryViews } from './history/history-views.tsx';
import { InvestigationLens } from './investigation/investigation-lens.tsx';
import { LocalMapsLens } from './local-maps/local-maps-lens.tsx';
import { OpportunitiesLens } from './opportunities/opportunities-lens.tsx';
import { ClientReportLens } from './reports/client-report-lens.tsx';
import { TimelineLens } from './timeline/timeline-lens.tsx';
import { WorkOrdersLens } from './work-orders/work-orders-lens.tsx';

/** A lens reads what it shows, and acts by itself. `useWorkspace` has what it shares with the others. */
export interface LensProps {
  siteUid: string;
}

interface Lens {
  Content: ComponentType<LensProps>;
  /** What of it is shown, chosen beside the site's health */
  Controls?: ComponentType<LensProps>;
}

export const LENSES: Readonly<Record<InboxSiteLens, Lens>> = {
  timeline: { Content: TimelineLens },
  history: { Content: HistoryLens, Controls: HistoryViews },
  opportunities: { Content: OpportunitiesLens },
  investigation: { Content: InvestigationLens },
  work_orders: { Content: WorkOrdersLens },
  reports: { Content: ClientReportLens },
  ai: { Content: AiVisibilityLens },
  local: { Content: LocalMapsLens },
};
