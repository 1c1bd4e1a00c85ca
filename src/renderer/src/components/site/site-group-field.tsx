import { clientGroupLabel } from '../format/labels.ts';
import { SelectField } from '../pieces/select-field.tsx';
import { TextField } from '../pieces/text-field.tsx';
import { ADD_SITE_GROUPS, type ClientGroup, profileGroupChoices } from './site-groups.ts';

interface SiteGroupFieldProps {
  id: string;
  label: string;
  value: ClientGroup;
  onChange: (group: ClientGroup) => void;
  /** For a new site, or in the profile of one that is there */
  mode: 'add' | 'profile';
}

/** Where a site stands in the portfolio. */
export function SiteGroupField({ id, label, value, onChange, mode }: SiteGroupFieldProps) {
  if (mode === 'profile' && value === 'prospect') {
    return (
      <TextField
        id={id}
        label={label}
        hint="A prospect becomes a client from Prospects (Promote to client)."
        readOnly
        value={clientGroupLabel(value)}
        onChange={() => {}}
      />
    );
  }
  const groups = mode === 'add' ? ADD_SITE_GROUPS : profileGroupChoices(value);
  return (
    <SelectField
      id={id}
      label={label}
      options={groups.map((group) => ({ value: group, label: clientGroupLabel(group) }))}
      value={value}
      onChange={onChange}
    />
  );
}
