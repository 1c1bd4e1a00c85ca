/*
 * Shows the form fields with sample values, each in a state that is worth seeing: filled, empty,
 * in error, read-only or disabled. The editable ones are controlled from state in this component,
 * and nothing is saved or sent. The read-only field and the disabled checkbox have fixed values
 * and handlers that do nothing.
 */
import { useState } from 'react';
import { SearchField } from '#window/components/pieces/search-field.tsx';
import { Section } from '#window/components/pieces/section.tsx';
import { SelectField } from '#window/components/pieces/select-field.tsx';
import { TextAreaField } from '#window/components/pieces/text-area-field.tsx';
import { NumberField, TextField } from '#window/components/pieces/text-field.tsx';
import { Checkbox, Switch } from '#window/components/pieces/toggle.tsx';
import styles from './specimen.module.css';

/**
 * The literal values give the type of the selected group, so state can't hold a group that has no
 * option.
 */
const GROUPS = [
  { value: 'local_client', label: 'Local Clients' },
  { value: 'own_app', label: 'Own Apps' },
] as const;

export function FieldPieces() {
  const [name, setName] = useState('Upper Tarrabool Equine and Large Animal Veterinary Hospital');
  // Amounts are kept as the text that was typed. A number could hold neither the comma here nor
  // the last zero of 0.50.
  const [limit, setLimit] = useState('1,50');
  const [cap, setCap] = useState('0.50');
  const [group, setGroup] = useState<(typeof GROUPS)[number]['value']>('local_client');
  const [search, setSearch] = useState('');
  // One query a line, so the line break makes this two queries.
  const [queries, setQueries] = useState('emergency plumber geelong\nhot water system cost');
  const [digest, setDigest] = useState(true);
  const [quiet, setQuiet] = useState(true);
  // Starts as the message, since "1,50" has a comma, and turns to false, meaning no error, as soon
  // as the comma is gone. Only the comma is checked: other text that isn't an amount brings no
  // message.
  const problem = limit.includes(',') && 'Write the amount with a full stop, such as 1.50.';
  return (
    <Section title="Fields">
      <TextField label="Site name" value={name} onChange={setName} />
      <NumberField
        label="Daily limit for all sites (US$)"
        value={limit}
        onChange={setLimit}
        error={problem}
      />
      <SelectField label="Portfolio Group" options={GROUPS} value={group} onChange={setGroup} />
      <TextField
        label="Portfolio Group"
        value="Prospects"
        onChange={() => {}}
        readOnly
        hint="A prospect becomes a client from Prospects (Promote to client)."
      />
      <SearchField label="Search inbox" value={search} onChange={setSearch} shortcut="/" />
      <TextAreaField label="Queries (one per line)" value={queries} onChange={setQueries} />
      <NumberField label="Per-Run Cap (US$)" layout="line" value={cap} onChange={setCap} />
      <div className={styles.set}>
        <Checkbox label="Quiet hours" checked={quiet} onChange={setQuiet} />
        <Checkbox label="Maps grid" checked={false} onChange={() => {}} disabled />
      </div>
      <Switch
        label="Schedule weekly digest"
        hint="Every Monday from 8 am local time."
        checked={digest}
        onChange={setDigest}
      />
    </Section>
  );
}
