import { Globe, Layers } from 'lucide-react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { ScreenHead } from '../../components/pieces/screen-head.tsx';
import { SelectField } from '../../components/pieces/select-field.tsx';
import { isSiteGroup, type SettingsGroupId } from './groups.ts';
import styles from './settings-head.module.css';

interface SettingsHeadProps {
  group: SettingsGroupId;
  siteUid: string | null;
  sites: readonly PortfolioRow[];
  onSelectSite: (siteUid: string) => void;
}

/** Says what the group applies to, and lets another site be chosen. */
export function SettingsHead({ group, siteUid, sites, onSelectSite }: SettingsHeadProps) {
  if (!isSiteGroup(group)) {
    return (
      <ScreenHead
        title="Settings"
        note={
          <span className={styles.scope}>
            <Layers />
            Applies to every site
          </span>
        }
      />
    );
  }
  const name = sites.find(({ site_uid }) => site_uid === siteUid)?.name;
  const options = sites.map((site) => ({ value: site.site_uid, label: site.name }));
  return (
    <ScreenHead
      title="Settings"
      note={
        <span className={styles.scope}>
          <Globe />
          {name === undefined ? 'Applies to one site' : 'This site only'}
        </span>
      }
      actions={
        sites.length > 0 && (
          <div className={styles.sites} data-offline-ok="">
            <SelectField
              layout="bare"
              label="Select site to configure"
              data-tip={name}
              value={name === undefined ? '' : siteUid!}
              options={
                name === undefined
                  ? [{ value: '', label: 'Choose a site', disabled: true }, ...options]
                  : options
              }
              onChange={onSelectSite}
            />
          </div>
        )
      }
    />
  );
}
