import { ChevronDown } from 'lucide-react';
import { useId } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { useWorkspace } from '../workspace.ts';
import styles from './site-picker.module.css';

type NamedSite = Pick<PortfolioRow, 'name' | 'domain'>;

interface SitePickerProps {
  siteUid: string;
  /** Absent until it is known */
  site: NamedSite | undefined;
  sites: readonly PortfolioRow[];
}

/** The name of the open site, which is also the way to another one. */
export function SitePicker({ siteUid, site, sites }: SitePickerProps) {
  const { onSelectSite } = useWorkspace();
  const headingId = useId();
  const name = site?.name ?? 'Site';
  const label = site ? labelOf(site) : 'Choose a site';
  return (
    <div className={styles.picker}>
      <h1 id={headingId} className="title clip">
        {name}
      </h1>
      <ChevronDown />
      {/* It lies unseen over the name, which so is as wide as itself and not as the longest of all names. */}
      <select
        aria-label="Active site"
        aria-describedby={headingId}
        data-tip={label}
        value={siteUid}
        onChange={(event) => onSelectSite(event.target.value)}
      >
        {!sites.some(({ site_uid }) => site_uid === siteUid) && <option value={siteUid}>{label}</option>}
        {sites.map((each) => (
          <option key={each.site_uid} value={each.site_uid}>
            {labelOf(each)}
          </option>
        ))}
      </select>
    </div>
  );
}

function labelOf({ name, domain }: NamedSite): string {
  return `${name} (${domain})`;
}
