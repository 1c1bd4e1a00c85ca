import { type FormEvent, useState } from 'react';
import type { BridgeRequest, BridgeResult } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { TextAreaField } from '../../../components/pieces/text-area-field.tsx';
import styles from './facts.module.css';

type Format = BridgeRequest<'proof.importCsv'>['format'];

const FORMATS: readonly { value: Format; label: string }[] = [
  { value: 'auto', label: 'Auto-detect' },
  { value: 'servicem8', label: 'ServiceM8 CSV' },
  { value: 'tradify', label: 'Tradify CSV' },
  { value: 'simpro', label: 'simPRO CSV' },
  { value: 'generic', label: 'Generic CSV' },
];
const SAMPLE = `Suburb,Postcode,Job Date,Description,Customer Name
Fremantle,6160,2026-11-02,Switchboard upgrade,Jo Citizen`;

/** Takes the export of a trade's job program. What tells who the customers are is dropped before anything is saved. */
export function JobHistoryForm({ siteUid }: { siteUid: string }) {
  const notices = useNotices();
  const importing = useAct('Job-history CSV import failed.');
  const [format, setFormat] = useState<Format>('auto');
  const [csvText, setCsvText] = useState('');
  const [last, setLast] = useState<BridgeResult<'proof.importCsv'> | null>(null);

  async function importJobs(event: FormEvent) {
    event.preventDefault();
    if (csvText.trim() === '') return;
    await importing.run(async () => {
      const done = await invoke('proof.importCsv', { siteUid, csvText, format });
      const { itemsImported, detectedFormat, piiFieldsStripped } = done;
      setLast(done);
      setCsvText((now) => (now === csvText ? '' : now));
      notices.tell(
        `Imported ${itemsImported} anonymised job proof item(s) (${detectedFormat}); stripped ${piiFieldsStripped} PII field(s).`,
      );
    });
  }
  return (
    <Section level={3} title="AU Local Pack — Job-History CSV Import (PII Stripped)">
      <form aria-label="Job-history CSV import" className={styles.import} onSubmit={importJobs}>
        <SelectField
          layout="bare"
          label="Job-history CSV format"
          options={FORMATS}
          value={format}
          onChange={setFormat}
        />
        <TextAreaField
          layout="bare"
          label="Job history CSV text"
          hint="The first line names the columns, among them a suburb or address, a date and a description."
          placeholder={SAMPLE}
          mono
          rows={4}
          spellCheck={false}
          value={csvText}
          onChange={setCsvText}
        />
        <footer>
          <p role="status" className="small muted">
            {last
              ? `Last import (${last.detectedFormat}): ${last.itemsImported} saved · ${last.piiFieldsStripped} PII fields stripped.`
              : 'Customer names, street addresses, phones & emails are automatically stripped.'}
          </p>
          <Button
            type="submit"
            disabled={csvText.trim() === '' || (importing.isBusy && 'The jobs are being imported.')}
          >
            Import Anonymised Proof
          </Button>
        </footer>
      </form>
    </Section>
  );
}
