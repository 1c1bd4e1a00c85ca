import { ArrowLeft, Building2, Check, Palette } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { useAct } from '../../../../acts/use-act.ts';
import { useIsShown } from '../../../../acts/use-is-shown.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { Choice } from '../../../../components/pieces/choice.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import { RetryBanner } from '../retry-banner.tsx';
import styles from './branding.module.css';
import { BrandingFields } from './branding-fields.tsx';
import {
  type BrandingRecord,
  type Identity,
  normalise,
  PLAIN,
  type Source,
  validAccent,
} from './identity.ts';
import { IdentityProof } from './identity-proof.tsx';
import { InheritedBrand, InheritingSites } from './inherited-brand.tsx';

interface BrandingFormProps {
  siteUid: string | null;
  domain: string | undefined;
  /** As it is saved now, of what is edited. */
  latest: BrandingRecord;
  agency: BrandingRecord;
  editsDefault: boolean;
  isUnavailable: boolean;
  onSwitch: () => void;
  onClose: () => void;
  onSaved: (notice: string) => void;
  onReload: () => void;
}

const SOURCES: Record<'site' | 'default', { value: Source; label: string }[]> = {
  site: [
    { value: 'inherit', label: 'Agency default' },
    { value: 'custom', label: 'Custom' },
    { value: 'none', label: 'No branding' },
  ],
  default: [
    { value: 'custom', label: 'Agency branding' },
    { value: 'none', label: 'No branding' },
  ],
};

/** Every save is checked by the service first, then confirmed, and refused when somebody else saved meanwhile. */
export function BrandingForm(props: BrandingFormProps) {
  const { siteUid, domain = 'this site', latest, agency, editsDefault, isUnavailable } = props;
  const [opening] = useState(latest);
  const openingSource = sourceOf(opening);
  const firstSource = editsDefault && !opening.branding.agencyName ? 'custom' : openingSource;
  const [source, setSource] = useState(firstSource);
  const [baseline] = useState(() => normalise(opening.branding));
  const [values, setValues] = useState<Identity>(baseline);
  const [logoError, setLogoError] = useState<string | null>(null);
  const act = useAct('Could not save the branding.', { inPlace: true });
  const { confirm, dialog } = useConfirm();
  const isOpen = useIsShown();

  const hasNewFields = JSON.stringify(normalise(values)) !== JSON.stringify(baseline);
  const isChanged = source !== openingSource || (source === 'custom' && hasNewFields);
  const isUnsaved = hasNewFields || (source !== openingSource && source !== firstSource);
  const isConflict = latest.revision !== opening.revision;
  const isComplete =
    source === 'custom'
      ? values.agencyName.trim() !== '' && validAccent(values.accentColor) !== null && !logoError
      : source === 'none' || !agency.needsRepair;
  const mayReview =
    !isUnavailable &&
    !act.isBusy &&
    !isConflict &&
    (isChanged || (Boolean(opening.needsRepair) && source === 'none')) &&
    isComplete;
  const shown = source === 'inherit' ? agency.branding : source === 'none' ? PLAIN : values;

  async function leave(go: () => void) {
    const mayGo =
      !isUnsaved ||
      (await confirm({
        tone: 'caution',
        title: 'Discard unsaved branding?',
        body: 'Your saved reports will keep their current identity.',
        confirmLabel: 'Discard changes',
        cancelLabel: 'Keep editing',
      }));
    if (mayGo) go();
  }

  async function save() {
    const scope = editsDefault ? null : siteUid;
    const wasCustom = openingSource === 'custom' && !opening.needsRepair;
    const unbranded = wasCustom ? { ...opening.branding, enabled: false } : PLAIN;
    const branding = source === 'inherit' ? null : source === 'custom' ? normalise(values) : unbranded;
    const mode = editsDefault ? 'agency' : source;
    const check = await invoke('reports.getBranding', { siteUid: scope, preview: branding });
    if (!isOpen.current) return;
    const isAsExpected = (record: BrandingRecord) =>
      !record.needsRepair && record.siteUid === scope && record.mode === mode;
    if (!isAsExpected(check) || check.revision !== opening.revision) {
      props.onReload();
      throw new Error('Branding changed during this edit. Reopen the editor to review the latest settings.');
    }
    const isConfirmed = await confirm({
      tone: 'caution',
      title: editsDefault ? 'Change the agency default?' : `Update branding for ${domain}?`,
      confirmLabel: editsDefault ? 'Save agency default' : 'Save site branding',
      body: (
        <>
          <strong>{check.branding.enabled ? check.branding.agencyName : 'No branding'}</strong>
          {editsDefault ? (
            <>
              <p>
                Future reports for {plural(check.affectedSites.length, 'site')} and new prospect pitches will
                use this default. Custom and unbranded sites keep their settings.
              </p>
              <InheritingSites sites={check.affectedSites} />
            </>
          ) : (
            <p>
              {source === 'inherit'
                ? 'This replaces the site override and follows future agency changes.'
                : 'Only this site’s future reports and pitches will change.'}
            </p>
          )}
          <p>Existing files and published links stay as they are.</p>
        </>
      ),
    });
    if (!isConfirmed || !isOpen.current) return;
    const saved = await invoke('reports.saveBranding', {
      siteUid: scope,
      branding,
      expectedRevision: check.revision,
    });
    if (!isOpen.current) return;
    if (!isAsExpected(saved)) {
      throw new Error('Could not confirm the saved branding. Reopen the editor to check it.');
    }
    props.onSaved(
      editsDefault
        ? `Agency default saved for ${plural(saved.affectedSites.length, 'site')} and new pitches.`
        : source === 'inherit'
          ? 'This site now follows the agency default.'
          : 'Site branding saved.',
    );
  }
  function review(event: FormEvent) {
    event.preventDefault();
    if (mayReview) void act.run(save);
  }
  const agencyAct = agency.needsRepair
    ? 'Repair agency default'
    : agency.branding.enabled
      ? 'Edit agency default'
      : 'Set up agency default';
  return (
    <>
      <form aria-label="Report branding" className={styles.form} onSubmit={review}>
        <header className={styles.head}>
          <h2 className="head">
            <Palette /> {editsDefault ? 'Agency default' : 'White-label branding'}
          </h2>
          <Button
            look="quiet"
            icon={ArrowLeft}
            disabled={act.isBusy}
            data-offline-ok=""
            onClick={() => leave(props.onClose)}
          >
            Back to {siteUid ? 'reports' : 'prospects'}
          </Button>
        </header>
        <p>
          {editsDefault
            ? 'One identity for new pitches and every site that follows the default.'
            : `Choose the identity for ${domain} across monthly reports, weekly digests and pitches.`}
        </p>
        {latest.needsRepair && (
          <Banner tone="fail">
            {!editsDefault && openingSource === 'inherit'
              ? 'The agency default is invalid. Update the default or choose a separate setting for this site to resume exports.'
              : 'The saved branding is invalid. Save a new identity or choose No branding to resume exports.'}
          </Banner>
        )}
        <div className={styles.columns}>
          <fieldset className={styles.fields} disabled={act.isBusy}>
            <legend className="unseen">{editsDefault ? 'Agency branding' : 'Site branding'}</legend>
            <Choice
              label="Branding source"
              options={SOURCES[editsDefault ? 'default' : 'site']}
              value={source}
              onChange={setSource}
            />
            {source === 'custom' && (
              <BrandingFields
                values={values}
                onChange={(part) => setValues((before) => ({ ...before, ...part }))}
                act={act}
                logoError={logoError}
                onLogoError={setLogoError}
              />
            )}
            {source === 'inherit' && <InheritedBrand agency={agency} />}
            {source === 'none' && (
              <p>
                {editsDefault
                  ? 'Remove the default identity from future reports and new pitches.'
                  : 'Use the standard report without an agency name, logo or custom footer. This site will ignore future agency changes.'}
              </p>
            )}
            {siteUid && (
              <div>
                <Button icon={Building2} onClick={() => leave(props.onSwitch)}>
                  {editsDefault ? 'Return to site branding' : agencyAct}
                </Button>
              </div>
            )}
          </fieldset>
          <div className={styles.side}>
            <IdentityProof
              brand={shown}
              sites={editsDefault ? latest.affectedSites : null}
              current={siteUid}
            />
            {editsDefault && (
              <section className={styles.side}>
                <h3 className="head">
                  Applies to {plural(latest.affectedSites.length, 'site')} and new pitches
                </h3>
                <InheritingSites sites={latest.affectedSites} />
              </section>
            )}
          </div>
        </div>
        {isUnavailable && (
          <RetryBanner tone="fail" retry="Retry branding" onRetry={props.onReload}>
            Reconnect to confirm the latest identity and affected sites. This draft is still open.
          </RetryBanner>
        )}
        {isConflict ? (
          <Banner tone="fail">
            The saved settings changed. Reopen the editor to review the latest sites.
          </Banner>
        ) : (
          act.error && <Banner tone="fail">{act.error}</Banner>
        )}
        <div className={styles.head}>
          <span className="muted">
            {editsDefault ? 'Agency default' : 'This site only'} ·{' '}
            {isUnsaved ? 'Unsaved changes' : 'Stored locally'}
          </span>
          <Button type="submit" look="primary" icon={Check} disabled={!mayReview}>
            Review changes
          </Button>
        </div>
      </form>
      {dialog}
    </>
  );
}

function sourceOf({ mode, branding }: BrandingRecord): Source {
  if (mode !== 'agency') return mode;
  return branding.enabled ? 'custom' : 'none';
}
