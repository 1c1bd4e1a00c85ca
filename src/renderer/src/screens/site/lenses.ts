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
import { loadedLater } from '../../loaded-later.ts';
import { ChartToggle } from './chart/chart-toggle.tsx';
import { HistoryViews } from './history/history-views.tsx';
import { InvestigationRange } from './investigation/investigation-range.tsx';
import { TimelineJump } from './timeline/timeline-jump.tsx';
import { TimelineLens } from './timeline/timeline-lens.tsx';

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

// The timeline comes with the screen, which mostly opens with it.
const HistoryLens = loadedLater(async () => (await import('./history/history-lens.tsx')).HistoryLens);
const OpportunitiesLens = loadedLater(
  async () => (await import('./opportunities/opportunities-lens.tsx')).OpportunitiesLens,
);
const InvestigationLens = loadedLater(
  async () => (await import('./investigation/investigation-lens.tsx')).InvestigationLens,
);
const WorkOrdersLens = loadedLater(
  async () => (await import('./work-orders/work-orders-lens.tsx')).WorkOrdersLens,
);
const ClientReportLens = loadedLater(
  async () => (await import('./reports/client-report-lens.tsx')).ClientReportLens,
);
const AiVisibilityLens = loadedLater(
  async () => (await import('./ai-visibility/ai-visibility-lens.tsx')).AiVisibilityLens,
);
const LocalMapsLens = loadedLater(
  async () => (await import('./local-maps/local-maps-lens.tsx')).LocalMapsLens,
);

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
