/*
 * Lists the portfolio's sites in the rail, each with a mark for its health, under a heading with a
 * button to add one. The sites and their health come from two separate reads that are joined by
 * uid, so a site can be listed before its health is known. Which site is current is decided by the
 * parent, and choosing one only reports its uid.
 */
import { Plus } from 'lucide-react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { SiteHealth } from '#shared/daemon-registry/outputs/site-health.ts';
import { SITE_HEALTH_LABELS } from '#shared/inbox/site-health.ts';
import { useCall } from '../../bridge/use-call.ts';
import { Button, IconButton } from '../../components/pieces/button.tsx';
import { Mark } from '../../components/pieces/mark.tsx';
import { tip } from '../../components/pieces/tip.ts';
import { SiteAvatar } from '../../components/site/site-avatar.tsx';
import { usePortfolio } from '../../components/site/use-portfolio.ts';
import styles from './left-rail.module.css';

interface TrackedSitesProps {
  /** The site on screen */
  currentUid: string | null;
  onSelectSite: (siteUid: string) => void;
  onAddSite: () => void;
}

/** Every site with a sign of its health. */
export function TrackedSites({ currentUid, onSelectSite, onAddSite }: TrackedSitesProps) {
  // While this is undefined, neither the list nor the invitation to add a first site is drawn.
  // Only a list known to be empty brings up the invitation.
  const sites = usePortfolio().data?.rows;
  const health = useCall('sites.health', {}, { invalidateDomains: ['runs', 'sites', 'triage', 'timeline'] });
  // Before the first answer the map is built from undefined and so is empty: each lookup gives
  // undefined, and the entries say that the health isn't read yet. A site missing from the answer
  // is treated the same way.
  const healthOf = new Map(health.data?.sites.map((site) => [site.siteUid, site]));
  return (
    <>
      <div className={styles.heading}>
        <h2 className={styles.name}>Tracked sites</h2>
        <IconButton icon={Plus} size="small" label="Add a site to the portfolio" onClick={onAddSite} />
      </div>
      {sites && sites.length > 0 && (
        <div role="group" aria-label="Tracked sites" className={styles.sites}>
          {sites.map((site) => (
            <SiteEntry
              key={site.site_uid}
              site={site}
              health={healthOf.get(site.site_uid)}
              current={site.site_uid === currentUid}
              onSelect={() => onSelectSite(site.site_uid)}
            />
          ))}
        </div>
      )}
      {sites?.length === 0 && (
        <div className={styles.first}>
          <Button size="small" icon={Plus} onClick={onAddSite}>
            Add your first site
          </Button>
        </div>
      )}
    </>
  );
}

interface SiteEntryProps {
  site: PortfolioRow;
  /** Absent while it hasn't been read. */
  health: SiteHealth | undefined;
  current: boolean;
  onSelect: () => void;
}

function SiteEntry({ site: { site_uid, name, domain }, health, current, onSelect }: SiteEntryProps) {
  // The reason appears only in the tip, on the line below the name and domain. The entry itself
  // carries the mark and the state's label, so the state doesn't rest on the shape alone.
  const words = health ? `${SITE_HEALTH_LABELS[health.state]}: ${health.reason}` : 'Health not read yet';
  return (
    <button
      type="button"
      className={styles.entry}
      aria-current={current ? 'page' : undefined}
      {...tip(`${name} (${domain})\n${words}`)}
      onClick={onSelect}
    >
      <SiteAvatar siteUid={site_uid} name={name} size={24} />
      <span className={styles.name}>{name}</span>
      <span className={styles.health}>
        <Mark shape={health?.state ?? 'unknown'} />
      </span>
      <span className="unseen"> ({health ? SITE_HEALTH_LABELS[health.state] : 'health not read yet'})</span>
    </button>
  );
}
