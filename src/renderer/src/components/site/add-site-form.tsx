import { X } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import { invoke } from '../../bridge/invoke.ts';
import { clientGroupLabel } from '../format/labels.ts';
import { Button, IconButton } from '../pieces/button.tsx';
import { Panel } from '../pieces/section.tsx';
import { SelectField } from '../pieces/select-field.tsx';
import { TextField } from '../pieces/text-field.tsx';
import { Checkbox } from '../pieces/toggle.tsx';
import styles from './add-site-form.module.css';

interface AddSiteFormProps {
  title?: string;
  onCreated: (site: SiteRecord) => void;
  /** Null when a new attempt starts. */
  onError: (message: string | null) => void;
  onClose?: () => void;
}

const NO_TEXTS = { name: '', domain: '', url: '', gscProperty: '', ga4PropertyId: '' };

/** What a new site may start as. Other groups come from elsewhere. */
const GROUPS = (['local_client', 'own_app', 'own_agency', 'prospect'] as const).map((value) => ({
  value,
  label: clientGroupLabel(value),
}));

/** US$2 a month for the site's paid checks */
const SITE_CAP_MICROS = 2_000_000;

/** Registers a site. What follows is up to the host. */
export function AddSiteForm({
  title = 'Add Tracked Site (Audit-Only or Repo-Linked)',
  onCreated,
  onError,
  onClose,
}: AddSiteFormProps) {
  const [texts, setTexts] = useState(NO_TEXTS);
  const [group, setGroup] = useState<(typeof GROUPS)[number]['value']>('local_client');
  const [hasProfile, setHasProfile] = useState(false);
  const [hasGrid, setHasGrid] = useState(false);
  const [isAdding, setIsAdding] = useState(false);

  const field = (key: keyof typeof NO_TEXTS) => ({
    value: texts[key],
    onChange: (value: string) => setTexts((before) => ({ ...before, [key]: value })),
  });

  async function add(event: FormEvent) {
    event.preventDefault();
    const name = texts.name.trim();
    const domain = texts.domain.trim();
    if (!name || !domain) return;
    onError(null);
    setIsAdding(true);
    try {
      const site = await invoke('sites.create', {
        name,
        domain,
        url: texts.url.trim() || `https://${domain.replace(/^https?:\/\//i, '')}`,
        client_group: group,
        tags: [],
        has_gbp: hasProfile,
        has_local_grid: hasGrid,
        repo_path: null,
        gsc_property: texts.gscProperty.trim() || null,
        ga4_property_id: texts.ga4PropertyId.trim() || null,
        country_code: 'aus',
        monthly_budget_micros: SITE_CAP_MICROS,
      });
      setTexts(NO_TEXTS);
      onCreated(site);
    } catch (error) {
      onError((error instanceof Error && error.message) || 'Could not add site.');
    } finally {
      setIsAdding(false);
    }
  }

  return (
    <Panel>
      <form aria-label="Add tracked site" className={styles.form} onSubmit={add}>
        <header className={styles.head}>
          <h2 className="head">{title}</h2>
          {onClose && <IconButton icon={X} label="Close add site form" onClick={onClose} />}
        </header>
        <TextField
          id="add-site-name"
          label="Site Name"
          placeholder="e.g. Northside Plumbing"
          required
          {...field('name')}
        />
        <TextField label="Domain" placeholder="example.com.au" mono required {...field('domain')} />
        <TextField label="Canonical URL" placeholder="https://example.com.au/" mono {...field('url')} />
        <SelectField label="Portfolio Group" options={GROUPS} value={group} onChange={setGroup} />
        <TextField label="GSC Property (optional)" mono {...field('gscProperty')} />
        <TextField label="GA4 Property ID (optional)" mono {...field('ga4PropertyId')} />
        <footer className={styles.foot}>
          <Checkbox
            label="Has Google Business Profile (enables Local & Maps lens)"
            checked={hasProfile}
            onChange={setHasProfile}
          />
          <Checkbox label="Track Local Maps Grid" checked={hasGrid} onChange={setHasGrid} />
          <Button type="submit" look="primary" disabled={isAdding && 'The site is being added.'}>
            {isAdding ? 'Adding…' : 'Create Site'}
          </Button>
        </footer>
      </form>
    </Panel>
  );
}
