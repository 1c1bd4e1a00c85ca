import { useNotices } from '../../../acts/notices.ts';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';
import { RemoveSiteCard } from '../../../components/site-removal/remove-site-card.tsx';
import type { SiteGroupProps } from '../group-components.ts';

/** For a client who leaves: everything in one file, and then gone from this computer. */
export function SiteDataGroup({ siteUid, onSelectSite }: SiteGroupProps) {
  const sites = usePortfolio().data?.rows ?? [];
  const notices = useNotices();

  function leave(summary: string) {
    notices.clear('failure');
    notices.tell(summary);
    const other = sites.find(({ site_uid }) => site_uid !== siteUid);
    onSelectSite(other?.site_uid ?? null);
  }
  return (
    <RemoveSiteCard
      siteUid={siteUid}
      // Were it only here as the first in the list, the next site would take its place as soon as it is hidden.
      onStart={() => onSelectSite(siteUid)}
      onRemoved={leave}
    />
  );
}
