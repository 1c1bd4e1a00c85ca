import { Plus } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { PublishTargetKind } from '#shared/reports/publish-targets.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { PUBLISH_TARGET_KINDS } from '../../../components/format/labels.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';
import styles from '../form.module.css';
import { FIELDS, publishTargetPayload, type TypedFields } from './publish-target-fields.ts';

const KINDS = Object.entries(PUBLISH_TARGET_KINDS).map(([value, label]) => ({
  value: value as PublishTargetKind,
  label,
}));

interface PublishTargetFormProps {
  /** The site chosen at first */
  siteUid: string | null;
}

/** Adds a place on the owner's own hosting where one client's reports can go. */
export function PublishTargetForm({ siteUid: defaultSite }: PublishTargetFormProps) {
  const sites = usePortfolio().data?.rows ?? [];
  const notices = useNotices();
  const { run, isBusy } = useAct('Could not save the publish target.', { on: 'new publish target' });
  const [name, setName] = useState('');
  const [kind, setKind] = useState<PublishTargetKind>('cloudflare_pages');
  const [chosenSite, setChosenSite] = useState<string | null>(null);
  const [values, setValues] = useState<TypedFields>({});
  const siteUid = chosenSite ?? defaultSite ?? '';
  const fields = FIELDS[kind];
  const isFilled = fields.every(({ key, required }) => !required || values[key]?.trim());
  const isReady = isFilled && siteUid !== '' && name.trim() !== '';

  function changeKind(to: PublishTargetKind) {
    setKind(to);
    setValues({});
  }
  function save(event: FormEvent) {
    event.preventDefault();
    if (!isReady) return;
    void run(async () => {
      const target = { name: name.trim(), kind, siteUid, ...publishTargetPayload(kind, values) };
      await invoke('publishTargets.save', target);
      // What was typed meanwhile is for the next one.
      setName((now) => (now === name ? '' : now));
      setValues((now) => (now === values ? {} : now));
      const site = sites.find(({ site_uid }) => site_uid === siteUid)?.name ?? 'that site';
      notices.tell(
        `Saved publish target "${target.name}" for ${site}. Only ${site}'s reports can be published to it.`,
      );
    });
  }
  return (
    <form className={styles.form} aria-label="Add a publish target" onSubmit={save}>
      <TextField
        label="Name"
        placeholder="e.g. Harbour Plumbing reports"
        autoComplete="off"
        value={name}
        onChange={setName}
      />
      <SelectField
        label="Client site"
        options={[
          { value: '', label: 'Choose a site' },
          ...sites.map(({ site_uid, name }) => ({ value: site_uid, label: name })),
        ]}
        value={siteUid}
        onChange={setChosenSite}
      />
      <SelectField label="Provider" options={KINDS} value={kind} onChange={changeKind} />
      {fields.map(({ key, label, placeholder, secret }) => (
        <TextField
          key={`${kind} ${key}`}
          type={secret === 'hidden' ? 'password' : 'text'}
          label={label}
          placeholder={placeholder}
          mono
          autoComplete="off"
          spellCheck={false}
          value={values[key] ?? ''}
          onChange={(value) => setValues((before) => ({ ...before, [key]: value }))}
        />
      ))}
      <p className={`small muted prose ${styles.wide}`}>
        Reports go up at a long random address with no index and are marked so search engines do not list
        them. Use a bucket or folder that does not list its files.
      </p>
      <div className={styles.foot}>
        <Button
          type="submit"
          icon={Plus}
          disabled={isBusy || (!isReady && 'Fill in every field that is not optional first.')}
        >
          {isBusy ? 'Saving…' : 'Save publish target'}
        </Button>
      </div>
    </form>
  );
}
