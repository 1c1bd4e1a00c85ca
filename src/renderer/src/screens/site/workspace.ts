import { createContext, useContext, useMemo, useState } from 'react';
import type { TimelineRange } from '#bridge/records/site-timeline.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import type { AppStoreHalo } from './checks/app-store-halo.ts';
import type { InvestigationChoice } from './investigation/use-investigation.ts';
import { EMPTY_DESK, type ReportDesk } from './reports/monthly/report-desk.ts';
import type { ReleaseDraft } from './timeline/releases/release-draft.ts';
import type { WorkOrderDraft } from './work-orders/work-order-draft.ts';

export const HISTORY_VIEWS = ['Overview', 'Health', 'Watchlist', 'Rivals', 'Experiments'] as const;

/** Where the window is within the site, and the ways from there. */
export interface SitePlace {
  lens: InboxSiteLens;
  /** The page of an opportunity that the Inbox led to */
  opportunityUrl?: string | undefined;
  /** Opened on the two weeks of a daily briefing. */
  weeklyInvestigation: boolean;
  /** The section of the lens, or the record, that was asked for */
  workflowFocus: string | null;
  /** The day whose page changes were asked for */
  pageChangeDay?: string | undefined;
  /** Changes with everything that is asked for. */
  focusNonce?: number | undefined;
  onSelectSite: (siteUid: string) => void;
  onSelectLens: (lens: InboxSiteLens) => void;
  onOpenSiteSettings: () => void;
}

/** What outlives a change of lens, until another site is shown. A lens that has to keep something names it here. */
interface Kept {
  /** The days of the chart and of what explains it */
  range: TimelineRange;
  /** On the lenses that show the chart only when it is asked for */
  isChartOpen: boolean;
  historyView: (typeof HISTORY_VIEWS)[number];
  investigationChoice: InvestigationChoice | null;
  /** The release that is being logged */
  releaseDraft: ReleaseDraft | null;
  /** The Work Order whose verification a release card asked for; empty when the release belongs to none. */
  verificationOrder: string | null;
  /** What another lens proposed, until the Work Orders take it */
  workOrderDraft: WorkOrderDraft | null;
  /** What the last App Store check found */
  appStoreHalo: AppStoreHalo | null;
  /** What is under way about the monthly reports: exports take minutes, and a note can be half written */
  reportDesk: ReportDesk;
}

/** A part to replace; worked out from what is kept when more than one thing may change it. */
type Keep = (part: Partial<Kept> | ((before: Kept) => Partial<Kept>)) => void;

interface Workspace extends SitePlace {
  siteUid: string;
  /** The element that holds the lens */
  panelId: string;
  kept: Kept;
  keep: Keep;
}

const START: Kept = {
  range: '28d',
  isChartOpen: false,
  historyView: 'Overview',
  investigationChoice: null,
  releaseDraft: null,
  verificationOrder: null,
  workOrderDraft: null,
  appStoreHalo: null,
  reportDesk: EMPTY_DESK,
};

export const WorkspaceContext = createContext<Workspace | null>(null);

/** What the lenses of a site have in common. */
export function useWorkspace(): Workspace {
  const workspace = useContext(WorkspaceContext);
  if (!workspace) throw new Error('There is a workspace only within a site.');
  return workspace;
}

export function useKept() {
  const [kept, setKept] = useState(START);
  return useMemo(() => {
    const keep: Keep = (part) =>
      setKept((before) => ({ ...before, ...(typeof part === 'function' ? part(before) : part) }));
    return { kept, keep };
  }, [kept]);
}
