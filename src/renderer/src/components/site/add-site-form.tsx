/*
 * Collects the details of a new site and creates it through the bridge. The five text fields share
 * one state object, while the group and the two ticks have their own. Submitting trims the name
 * and domain, has Google properties checked through a confirmation step, and then sends the
 * record. The site that comes back goes to onCreated, and the texts are emptied for the next one.
 */
import { X } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, useState } from 'react';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import { useAct } from '../../acts/use-act.ts';
import { invoke } from '../../bridge/invoke.ts';
import { confirmUnseenProperties } from '../google/confirm-unseen-properties.tsx';
import { GooglePropertyField } from '../google/google-property-field.tsx';
import { propertyToStore } from '../google/google-property-lists.ts';
import { useGoogleProperties } from '../google/use-google-properties.ts';
import { Button, IconButton } from '../pieces/button.tsx';
import { Panel } from '../pieces/section.tsx';
import { TextField } from '../pieces/text-field.tsx';
import { Checkbox } from '../pieces/toggle.tsx';
import { useConfirm } from '../pieces/use-confirm.tsx';
import styles from './add-site-form.module.css';
import { SiteGroupField } from './site-group-field.tsx';
import type { ClientGroup } from './site-groups.ts';

interface AddSiteFormProps {
  title?: string;
  onCreated: (site: SiteRecord) => void;
  onClose?: () => void;
}

/**
 * Serves as the first state, as the state after a creation, and as the source of the keys that
 * field accepts. A new text field needs its key here.
 */
const NO_TEXTS = { name: '', domain: '', url: '', gscProperty: '', ga4PropertyId: '' };

/** Registers a site. What follows is up to the host, whose notices tell of a failure. */
export function AddSiteForm({
  title = 'Add Tracked Site (Audit-Only or Repo-Linked)',
  onCreated,
  onClose,
}: AddSiteFormProps) {
  const [texts, setTexts] = useState(NO_TEXTS);
  const [group, setGroup] = useState<ClientGroup>('local_client');
  const [hasProfile, setHasProfile] = useState(false);
  const [hasGrid, setHasGrid] = useState(false);
  const creation = useAct('Could not add site.');
  const google = useGoogleProperties();
  const { confirm, dialog } = useConfirm();

  const name = texts.name.trim();
  const domain = texts.domain.trim();
  const bareDomain = domain.replace(/^https?:\/\//i, '');
  const site = { domain: bareDomain, name };
  // Gives a text field its value and setter in one spread, so a key joins each input to its place
  // in the shared state.
  const field = (key: keyof typeof NO_TEXTS) => ({
    value: texts[key],
    // Builds on the latest state instead of the rendered one, so two fields changed in the same
    // batch do not undo each other.
    onChange: (value: string) => setTexts((before) => ({ ...before, [key]: value })),
  });

  /** Undoes the opening, while nothing would be lost with it. */
  function leaveEmpty({ key }: KeyboardEvent) {
    // Compares untrimmed texts, so even a single space keeps the form open. Without onClose the
    // key does nothing.
    if (key === 'Escape' && Object.values(texts).every((text) => text === '')) onClose?.();
  }

  async function add() {
    // A new site has no stored properties yet, hence the empty saved values to compare with. The
    // google state passed here is the same one that propertyToStore uses below.
    const maySave = await confirmUnseenProperties(confirm, google, [
      { kind: 'gsc', value: texts.gscProperty, saved: '' },
      { kind: 'ga4', value: texts.ga4PropertyId, saved: '' },
    ]);
    // Declining ends the act with the typed texts still in place, so they can be corrected and
    // submitted again.
    if (!maySave) return;
    const created = await invoke('sites.create', {
      name,
      domain,
      url: texts.url.trim() || `https://${bareDomain}`,
      client_group: group,
      tags: [],
      has_gbp: hasProfile,
      has_local_grid: hasGrid,
      repo_path: null,
      gsc_property: propertyToStore('gsc', texts.gscProperty, google),
      ga4_property_id: propertyToStore('ga4', texts.ga4PropertyId, google),
      country_code: 'aus',
    });
    // Reached once the site exists; a rejected call skips this and keeps what was typed. The group
    // and the ticks are not reset.
    setTexts(NO_TEXTS);
    onCreated(created);
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    // A name of spaces satisfies the required attribute but trims to nothing, so both texts are
    // tested again before the act is run.
    if (name && domain) void creation.run(add);
  }

  return (
    <Panel>
      <form aria-label="Add tracked site" className={styles.form} onSubmit={submit} onKeyDown={leaveEmpty}>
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
        <SiteGroupField
          id="add-site-group"
          label="Portfolio Group"
          mode="add"
          value={group}
          onChange={setGroup}
        />
        <GooglePropertyField
          kind="gsc"
          id="add-site-gsc"
          label="GSC Property (optional)"
          site={site}
          state={google}
          {...field('gscProperty')}
        />
        <GooglePropertyField
          kind="ga4"
          id="add-site-ga4"
          label="GA4 Property ID (optional)"
          site={site}
          state={google}
          {...field('ga4PropertyId')}
        />
        <footer className={styles.foot}>
          <Checkbox
            label="Has Google Business Profile (enables Local & Maps lens)"
            checked={hasProfile}
            onChange={setHasProfile}
          />
          <Checkbox label="Track Local Maps Grid" checked={hasGrid} onChange={setHasGrid} />
          <Button type="submit" look="primary" disabled={creation.isBusy && 'The site is being added.'}>
            {creation.isBusy ? 'Adding…' : 'Create Site'}
          </Button>
        </footer>
      </form>
      {dialog}
    </Panel>
  );
}
