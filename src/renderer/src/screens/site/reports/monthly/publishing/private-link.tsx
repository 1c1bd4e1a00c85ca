/*
 * Brings the month's report to an address in two steps: a check, and then publishing, whose button
 * appears only with a checked result. The chosen target is kept on the report desk and matched
 * against the site's own targets before it is used. Picking another target clears the check, so a
 * result for one target is not left standing for the next. The live links below depend on the site
 * alone.
 */
import { useCall } from '../../../../../bridge/use-call.ts';
import { emptyListText } from '../../../../../components/format/empty-list-text.ts';
import { PUBLISH_TARGET_KINDS } from '../../../../../components/format/labels.ts';
import { Banner } from '../../../../../components/pieces/banner.tsx';
import { Button } from '../../../../../components/pieces/button.tsx';
import { Section } from '../../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../../components/pieces/select-field.tsx';
import type { SavedBranding } from '../saved-brand.ts';
import { useReportAct } from '../use-report-act.ts';
import { useReportDesk } from '../use-report-desk.ts';
import { LiveLinks } from './live-links.tsx';
import styles from './publishing.module.css';
import { usePublishing } from './use-publishing.ts';

interface PrivateLinkProps {
  siteUid: string;
  /** Empty until it is known */
  month: string;
  branding: SavedBranding;
}

/** Puts the month's report at an address that only the client is told. */
export function PrivateLink({ siteUid, month, branding }: PrivateLinkProps) {
  const { targetId, change } = useReportDesk();
  const { running, isBusy } = useReportAct(siteUid);
  // The request names no site, so the answer is sorted here into targets of this site, targets
  // tied to no site, and those of other sites, which are passed over.
  const targets = useCall('publishTargets.list', {}, { invalidateDomains: ['sites'] });
  const own = targets.data?.targets.filter((target) => target.siteUid === siteUid) ?? [];
  // Only counted, for the hint shown when the site has no target of its own. These targets are not
  // offered in the choice.
  const unbound = targets.data?.targets.filter((target) => target.siteUid === null).length ?? 0;
  // The id on the desk may belong to a target that has since gone or that is tied to another site.
  // It counts only if it is found among the site's own; otherwise the field falls back to "Choose
  // a target" and the check stays disabled.
  const chosen = own.find(({ id }) => id === targetId)?.id ?? null;
  // Gets the matched id and not the desk's raw targetId, so a target outside this site's own is
  // not passed on.
  const { freshExport, canCheck, checked, check, publish } = usePublishing({
    siteUid,
    month,
    branding,
    targetId: chosen,
  });
  return (
    <Section level={3} aria-label="Private links" title="Private link">
      <p className="muted small">
        {freshExport
          ? 'Checks the saved HTML for this month.'
          : 'Checking creates a fresh local HTML file for this month.'}{' '}
        Publishing sends the checked file to this site’s target at an unlisted address.
      </p>
      {own.length === 0 ? (
        <p className={styles.none}>
          {emptyListText(
            targets,
            'Could not read the publish targets.',
            'Looking for publish targets…',
            `No publish target is set up for this site. Add one in Settings and choose this site.${unboundText(unbound)}`,
          )}
        </p>
      ) : (
        <div className={styles.target}>
          <SelectField
            label="Publish target"
            layout="bare"
            options={[
              { value: '', label: 'Choose a target' },
              ...own.map(({ id, name, kind }) => ({
                value: id,
                label: `${name} (${PUBLISH_TARGET_KINDS[kind]})`,
              })),
            ]}
            value={chosen ?? ''}
            disabled={isBusy}
            onChange={(targetId) => change({ targetId, publishCheck: null })}
          />
          <Button
            disabled={isBusy || (chosen === null ? 'Choose a target first.' : !canCheck)}
            onClick={check}
          >
            {running === 'check' ? 'Checking…' : 'Check before publishing'}
          </Button>
        </div>
      )}
      {checked && (
        <Banner
          tone="warn"
          className={styles.checked}
          actions={
            <Button look="primary" disabled={isBusy} onClick={publish}>
              {running === 'publish' ? 'Publishing…' : 'Publish'}
            </Button>
          }
        >
          {[checked.detail, ...checked.warnings].join(' ')}
        </Banner>
      )}
      <LiveLinks siteUid={siteUid} />
    </Section>
  );
}

/** Targets from the time when they had no site. */
function unboundText(count: number): string {
  if (count === 0) return '';
  // The words follow the count: 1 gives "1 saved target is not tied to a site yet; edit it in
  // Settings to use it", while 3 gives "targets are" and "them".
  const [are, them] = count === 1 ? ['target is', 'it'] : ['targets are', 'them'];
  // Starts with a space because it is joined straight onto the end of a full sentence.
  return ` ${count} saved ${are} not tied to a site yet; edit ${them} in Settings to use ${them}.`;
}
