import { RefreshCw, Settings } from 'lucide-react';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { reloadSite } from '../../../bridge/shared-query.ts';
import { IconButton } from '../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { SiteAvatar } from '../../../components/site/site-avatar.tsx';
import { useReleases, useSite } from '../../../components/site/site-queries.ts';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';
import { useWorkspace } from '../workspace.ts';
import { FreeRuns } from './free-runs.tsx';
import { LensTabs } from './lens-tabs.tsx';
import { SitePicker } from './site-picker.tsx';
import styles from './site-workspace-header.module.css';

interface SiteWorkspaceHeaderProps {
  siteUid: string;
  lenses: readonly InboxSiteLens[];
}

/** Which site is open, what can be done for all of it, and its lenses. */
export function SiteWorkspaceHeader({ siteUid, lenses }: SiteWorkspaceHeaderProps) {
  const { onOpenSiteSettings } = useWorkspace();
  const { data: record } = useSite(siteUid);
  const sites = usePortfolio().data?.rows ?? [];
  const site = record ?? sites.find(({ site_uid }) => site_uid === siteUid);
  return (
    <header className={styles.header}>
      <div className={styles.masthead}>
        <span className={styles.avatar}>
          <SiteAvatar siteUid={siteUid} name={site?.name ?? 'Site'} size={44} />
        </span>
        <div className={styles.identity}>
          <SitePicker siteUid={siteUid} site={site} sites={sites} />
          {site && (
            <div className={styles.facts}>
              <span className="clip" {...tip(record?.url ?? site.domain)}>
                {site.domain}
              </span>
              <span>{site.has_repo ? `Repo: ${record?.framework || 'linked'}` : 'Audit-Only'}</span>
              <FreezeBadge siteUid={siteUid} />
            </div>
          )}
        </div>
        <div className={styles.actions}>
          <FreeRuns siteUid={siteUid} />
          <IconButton icon={Settings} label="Site Settings" data-offline-ok="" onClick={onOpenSiteSettings} />
          <IconButton icon={RefreshCw} label="Reload site data" onClick={() => reloadSite(siteUid)} />
        </div>
      </div>
      <LensTabs lenses={lenses} />
    </header>
  );
}

function FreezeBadge({ siteUid }: { siteUid: string }) {
  const freeze = useReleases(siteUid).data?.activeFreeze;
  if (!freeze?.active) return null;
  const end = freeze.until === null ? '(no end date set)' : `until ${formatDay(freeze.until)}`;
  return <StatusBadge tone="warn" icon="freeze" label={`Pages frozen ${end}`} />;
}
