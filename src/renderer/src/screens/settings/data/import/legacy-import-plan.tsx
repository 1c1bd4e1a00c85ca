import type { LegacyImportExistingSite, LegacyImportNewSite } from '#bridge/calls/legacy-import-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { ExistingSite } from './existing-site.tsx';
import type { GroupPicks, SiteGroup } from './import-text.ts';
import styles from './legacy-import-plan.module.css';
import { NewSite } from './new-site.tsx';

interface LegacyImportPlanProps {
  dryRun: boolean;
  existingSites: LegacyImportExistingSite[];
  newSites: LegacyImportNewSite[];
  groups?: GroupPicks;
  onGroupChange?: (slug: string, group: SiteGroup) => void;
  /** Sites that are here already and are to be updated */
  ticked: ReadonlySet<string>;
  onToggle: (siteUid: string, isTicked: boolean) => void;
}

/** What an import would do, or has done. */
export function LegacyImportPlan({
  dryRun,
  existingSites,
  newSites,
  groups = {},
  onGroupChange,
  ticked,
  onToggle,
}: LegacyImportPlanProps) {
  return (
    <div className={styles.plan}>
      <section>
        <h4 className="strong">{dryRun ? 'New sites it would add' : 'New sites added'}</h4>
        {newSites.length === 0 && <p>None. Every site in the old portfolio is already here.</p>}
        <ul>
          {newSites.map((site) => (
            <NewSite
              key={site.slug}
              site={site}
              dryRun={dryRun}
              picked={groups[site.slug]}
              onPick={onGroupChange && ((group) => onGroupChange(site.slug, group))}
            />
          ))}
        </ul>
      </section>
      <section>
        <h4 className="strong">Sites already in {PRODUCT_NAME}</h4>
        <p className="muted">{existingNote(existingSites.length, dryRun)}</p>
        <ul>
          {existingSites.map((site) => (
            <ExistingSite
              key={site.siteUid}
              site={site}
              dryRun={dryRun}
              isTicked={ticked.has(site.siteUid)}
              onToggle={(isTicked) => onToggle(site.siteUid, isTicked)}
            />
          ))}
        </ul>
      </section>
    </div>
  );
}

function existingNote(count: number, dryRun: boolean): string {
  if (count === 0) return 'None. The import does not touch any site that is already here.';
  return dryRun
    ? 'These are left exactly as they are unless you tick them. A ticked site takes the settings below from the old portfolio and keeps its code folder.'
    : 'Only the ticked sites were updated. The rest were left exactly as they were.';
}
