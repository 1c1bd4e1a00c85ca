import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { NotBuilt } from '../not-built.tsx';
import { SITE_LENS_TITLES } from './site-lenses.ts';

interface SiteScreenProps {
  sites: readonly PortfolioRow[];
  /** Null while there is no site. */
  siteUid: string | null;
  lens: InboxSiteLens;
  /** The page of an opportunity that the Inbox led to */
  opportunityUrl?: string;
  /** Opened on the two weeks of a daily briefing. */
  weeklyInvestigation: boolean;
  /** The section of the lens, or the record, that was asked for */
  workflowFocus: string | null;
  /** The day whose page changes were asked for */
  pageChangeDay?: string;
  /** Changes with everything that is asked for. */
  focusNonce?: number;
  onSelectSite: (siteUid: string) => void;
  onSelectLens: (lens: InboxSiteLens) => void;
  onOpenSiteSettings: () => void;
}

export function SiteScreen({ lens }: SiteScreenProps) {
  return <NotBuilt title="Site" what={`One site over time, with its ${SITE_LENS_TITLES[lens]},`} />;
}
