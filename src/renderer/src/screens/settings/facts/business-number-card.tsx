import { type FormEvent, useState } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { type CheckedNumber, lookedUp, lookUpOutcome, validated } from './business-number.ts';
import styles from './facts.module.css';
import { FactsFileSync } from './facts-file-sync.tsx';

/** Checks a business number, and has the register confirm it. */
export function BusinessNumberCard({ siteUid }: { siteUid: string }) {
  const notices = useNotices();
  const validation = useAct('ABN validation failed.');
  const lookUp = useAct('ABR lookup failed.');
  const [text, setText] = useState('');
  const [checked, setChecked] = useState<CheckedNumber | null>(null);
  const abn = text.trim();

  async function validate(event: FormEvent) {
    event.preventDefault();
    await validation.run(async () => setChecked(validated(await invoke('au.validateAbn', { abn }))));
  }

  async function lookUpAndSave() {
    await lookUp.run(async () => {
      const found = await invoke('au.lookupAbn', { abn, siteUid, saveFact: true });
      setChecked(lookedUp(found));
      const { text, isVerified } = lookUpOutcome(found);
      notices.tell(text, isVerified ? {} : { tone: 'data' });
    });
  }
  return (
    <Section
      level={3}
      title="AU Local Pack — ABN Checksum & ABR Lookup"
      note={checked && <StatusBadge tone={checked.tone} label={checked.label} />}
    >
      <p className="muted prose">
        The ABN's check digits are checked on this computer. To look the ABN up in the Australian Business
        Register too, save your own ABR Lookup GUID in Settings › Sign-ins and keys.
      </p>
      <form aria-label="Business number" className={styles.number} onSubmit={validate}>
        <TextField
          layout="bare"
          label="Australian Business Number"
          placeholder="e.g. 51 824 753 556"
          mono
          autoComplete="off"
          value={text}
          onChange={setText}
        />
        <Button type="submit" disabled={!abn || (validation.isBusy && 'It is being checked.')}>
          Validate Checksum (US$0)
        </Button>
        <Button disabled={!abn || (lookUp.isBusy && 'It is being looked up.')} onClick={lookUpAndSave}>
          ABR Lookup & Save Fact
        </Button>
      </form>
      {checked?.detail && <p className={styles.detail}>{checked.detail}</p>}
      <FactsFileSync siteUid={siteUid} />
    </Section>
  );
}
