import type { LegacyImportExistingSite } from '#bridge/calls/legacy-import-calls.ts';
import { clientGroupLabel } from '../../../../components/format/labels.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { Table } from '../../../../components/pieces/table.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { matchSentence } from './import-text.ts';

interface ExistingSiteProps {
  site: LegacyImportExistingSite;
  dryRun: boolean;
  isTicked: boolean;
  onToggle: (isTicked: boolean) => void;
}

/** A site that is here already, with what the old portfolio would change. */
export function ExistingSite({ site, dryRun, isTicked, onToggle }: ExistingSiteProps) {
  const { name, overwrite, fields, alsoAdds } = site;
  return (
    <li>
      {dryRun ? (
        <Checkbox label={`Update ${name} from the old portfolio`} checked={isTicked} onChange={onToggle} />
      ) : (
        <p>
          <b className="strong">{name}</b>{' '}
          <StatusBadge tone={overwrite ? 'warn' : 'neutral'} label={overwrite ? 'Updated' : 'Left alone'} />
        </p>
      )}
      <p className="small muted">{matchSentence(site)}</p>
      {fields.length === 0 ? (
        <p>Its settings already match the old portfolio.</p>
      ) : (
        <Table
          label={`Settings that would change for ${name}`}
          rows={fields}
          rowKey={({ field }) => field}
          columns={[
            { id: 'setting', heading: 'Setting', cell: ({ label }) => label },
            {
              id: 'now',
              heading: 'Now',
              cell: ({ field, current }) => <FieldValue field={field} value={current} />,
            },
            {
              id: 'incoming',
              heading: 'From the old portfolio',
              cell: ({ field, incoming }) => <FieldValue field={field} value={incoming} />,
            },
          ]}
        />
      )}
      {alsoAdds.length > 0 && (
        <p className="small muted">
          {dryRun ? 'Ticking it also adds ' : 'Also added '}
          {alsoAdds.join('; ')}.
        </p>
      )}
    </li>
  );
}

function FieldValue({ field, value }: { field: string; value: string | null }) {
  if (value === null) return <NullValue reason="Not set" />;
  return field === 'client_group' ? clientGroupLabel(value) : <span className="mono">{value}</span>;
}
