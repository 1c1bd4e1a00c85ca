import type { LegacyImportNewSite } from '#bridge/calls/legacy-import-calls.ts';
import { clientGroupLabel } from '../../../../components/format/labels.ts';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { groupSourceText, PICKABLE_GROUPS, type SiteGroup } from './import-text.ts';

interface NewSiteProps {
  site: LegacyImportNewSite;
  dryRun: boolean;
  picked: SiteGroup | undefined;
  onPick: ((group: SiteGroup) => void) | undefined;
}

export function NewSite({ site, dryRun, picked, onPick }: NewSiteProps) {
  const group = picked ?? site.group;
  const groupFrom = group === site.group ? site.groupFrom : 'chosen';
  const options = PICKABLE_GROUPS.includes(group) ? PICKABLE_GROUPS : [...PICKABLE_GROUPS, group];
  return (
    <li>
      <p>
        <b className="strong">{site.name}</b> <span className="mono muted">{site.domain || site.slug}</span>
      </p>
      {dryRun && onPick ? (
        <SelectField
          label="Group"
          layout="line"
          value={group}
          onChange={(value) => onPick(value as SiteGroup)}
          options={options.map((value) => ({ value, label: clientGroupLabel(value) }))}
        />
      ) : (
        <p>Group: {clientGroupLabel(group)}</p>
      )}
      <p className="small muted">{groupSourceText({ groupFrom }, dryRun)}</p>
    </li>
  );
}
