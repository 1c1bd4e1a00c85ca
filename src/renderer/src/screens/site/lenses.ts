import {
  ClipboardCheck,
  FileText,
  GitCommitHorizontal,
  History,
  type LucideIcon,
  MapPin,
  ScanSearch,
  ShieldCheck,
  Sparkles,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { AiVisibilityLens } from './ai-visibility/ai-visibility-lens.tsx';
import { ChartToggle } from './chart/chart-toggle.tsx';
import { HistoryLens } from './history/history-lens.tsx';
import { HistoryViews } from './history/history-views.tsx';
import { InvestigationLens } from './investigation/investigation-lens.tsx';
import { InvestigationRange } from './investigation/investigation-range.tsx';
import { LocalMapsLens } from './local-maps/local-maps-lens.tsx';
import { OpportunitiesLens } from './opportunities/opportunities-lens.tsx';
import { ClientReportLens } from './reports/client-report-lens.tsx';
import { TimelineJump } from './timeline/timeline-jump.tsx';
import { TimelineLens } from './timeline/timeline-lens.tsx';
import { WorkOrdersLens } from './work-orders/work-orders-lens.tsx';

/** A lens reads what it shows, and acts by itself. `useWorkspace` has what it shares with the others. */
export interface LensProps {
  siteUid: string;
}

interface Lens {
  icon: LucideIcon;
  Content: ComponentType<LensProps>;
  /** What of it is shown, chosen beside the site's health */
  Controls?: ComponentType<LensProps>;
  /** Whether the site's chart stands above it: always, when the owner opens it, or never. */
  chart?: 'always' | 'opened';
}

const OPENS_CHART = { Controls: ChartToggle, chart: 'opened' } as const;

export const LENSES: Readonly<Record<InboxSiteLens, Lens>> = {
  timeline: { icon: GitCommitHorizontal, Content: TimelineLens, Controls: TimelineJump, chart: 'always' },
  history: { icon: History, Content: HistoryLens, Controls: HistoryViews },
  opportunities: { icon: Sparkles, Content: OpportunitiesLens, ...OPENS_CHART },
  investigation: { icon: ScanSearch, Content: InvestigationLens, Controls: InvestigationRange },
  work_orders: { icon: ClipboardCheck, Content: WorkOrdersLens, ...OPENS_CHART },
  reports: { icon: FileText, Content: ClientReportLens, ...OPENS_CHART },
  ai: { icon: ShieldCheck, Content: AiVisibilityLens, ...OPENS_CHART },
  local: { icon: MapPin, Content: LocalMapsLens, ...OPENS_CHART },
};
