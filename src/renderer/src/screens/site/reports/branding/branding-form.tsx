/*
 * Edits one branding, a site's or the agency's, and takes it through confirmation to the service.
 * The draft hook holds the source, the fields and the revision at opening; inputs and preview read
 * from it, and save passes it to saveBranding. Submitting runs save inside the act, whose error is
 * shown in place. Closing and switching both go through leave, which asks before unsaved edits are
 * dropped. A newer revision in latest stops saving but leaves the draft on screen.
 */
import { ArrowLeft, Building2, Check, Palette } from 'lucide-react';
import type { FormEvent } from 'react';
import { useAct } from '../../../../acts/use-act.ts';
import { useIsShown } from '../../../../acts/use-is-shown.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { Choice } from '../../../../components/pieces/choice.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import { RetryBanner } from '../retry-banner.tsx';
import styles from './branding.module.css';
import { BrandingFields } from './branding-fields.tsx';
import { type BrandingRecord, type Source, siteCount } from './identity.ts';
import { IdentityProof } from './identity-proof.tsx';
import { InheritedBrand, InheritingSites } from './inherited-brand.tsx';
import { saveBranding } from './save-branding.tsx';
import { useBrandingDraft } from './use-branding-draft.ts';

interface BrandingFormProps {
  /**
   * Keeps the site's uid even while the agency default is edited from there. It is null where the
   * editor was opened without a site, and then there is no switch button.
   */
  siteUid: string | null;
  domain: string | undefined;
  /** As it is saved now, of what is edited. */
  latest: BrandingRecord;
  /**
   * Needed beside latest for a site too: it is what 'inherit' previews, and while it needs repair
   * 'inherit' can't be saved.
   */
  agency: BrandingRecord;
  editsDefault: boolean;
  /**
   * True when a read failed or went stale. The fields stay usable, but nothing can be submitted.
   */
  isUnavailable: boolean;
  onSwitch: () => void;
  onClose: () => void;
  onSaved: (notice: string) => void;
  onReload: () => void;
}

/**
 * 'inherit' is the one source whose draft branding is null, so leaving it out of the second list
 * keeps null from being sent for the agency itself.
 */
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

/** The form of a branding, beside what reports look like with it. */
export function BrandingForm(props: BrandingFormProps) {
  // The fallback is worded to fit into sentences, as in 'Update branding for this site?'.
  const { siteUid, domain = 'this site', latest, agency, editsDefault, isUnavailable } = props;
  // Copies latest on the first render only. Later answers don't overwrite what was typed; they
  // just show up as another revision below.
  const draft = useBrandingDraft(latest, agency, editsDefault);
  const { source, openingSource, isUnsaved } = draft;
  const act = useAct('Could not save the branding.', { inPlace: true });
  const { confirm, dialog } = useConfirm();
  // Read through current at each step of saving, because the form may be gone by the time an await
  // returns.
  const isOpen = useIsShown();
  // Somebody else saved meanwhile.
  const isConflict = latest.revision !== draft.revision;
  // canBeSaved wants a complete draft that either changes something or sets a record in need of
  // repair to 'none'. An untouched valid identity leaves the button disabled, while 'none' on an
  // invalid record enables it even if the form opened with 'none'.
  const mayReview = !isUnavailable && !act.isBusy && !isConflict && draft.canBeSaved;

  // Switching remounts the form and loses the draft, just as closing does. Without unsaved edits
  // go runs at once, with no dialog.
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
    // The draft brings source, branding and revision. The null in siteUid is what marks the change
    // as the agency's, even when the editor was opened from a site.
    const notice = await saveBranding(
      { ...draft, siteUid: editsDefault ? null : siteUid, domain },
      { confirm, isOpen: () => isOpen.current, onReload: props.onReload },
    );
    // Null means cancelled or no longer shown, so there is nothing to tell. A refused save throws
    // instead and ends up in the act's error.
    if (notice !== null) props.onSaved(notice);
  }
  function review(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    if (mayReview) void act.run(save);
  }
  // Repair is asked about first, so an invalid default isn't offered as one that is merely edited
  // or still to be set up.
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
              onChange={draft.setSource}
            />
            {source === 'custom' && (
              <BrandingFields
                values={draft.values}
                onChange={draft.change}
                act={act}
                logoError={draft.logoError}
                onLogoError={draft.setLogoError}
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
              brand={draft.shown}
              sites={editsDefault ? latest.affectedSites : null}
              current={siteUid}
            />
            {editsDefault && (
              <section className={styles.side}>
                <h3 className="head">Applies to {siteCount(latest.affectedSites)} and new pitches</h3>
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
