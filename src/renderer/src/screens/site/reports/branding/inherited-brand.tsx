/*
 * Shows the agency's side of inheritance: what a site takes over, and which sites do so. The first
 * part appears in a site's form while 'inherit' is chosen. The list appears while the default is
 * edited and again in the dialog that confirms saving it.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import styles from './branding.module.css';
import { ACCENT, type BrandingRecord, siteCount, validAccent } from './identity.ts';

/** What a site gets that follows the agency. */
export function InheritedBrand({ agency }: { agency: BrandingRecord }) {
  // needsRepair outranks enabled in the heading, so an invalid default shows no name there, yet
  // the details below follow enabled alone.
  const { branding, needsRepair, affectedSites } = agency;
  // A missing or invalid colour shows as ACCENT, the same fallback as in the preview.
  const accent = validAccent(branding.accentColor) ?? ACCENT;
  return (
    <div>
      <strong>
        {needsRepair
          ? 'Agency default needs attention'
          : branding.enabled
            ? branding.agencyName
            : 'No agency branding yet'}
      </strong>
      <p>This site follows changes to the agency default. Choose Custom for a separate identity.</p>
      {branding.enabled && (
        <dl className={styles.details}>
          <dt>Accent colour</dt>
          <dd>
            <span className={styles.swatch} style={{ background: accent }} /> {accent.toUpperCase()}
          </dd>
          <dt>Logo</dt>
          <dd>{branding.logoDataUri ? 'Embedded' : 'Name only'}</dd>
          <dt>{PRODUCT_NAME} credit</dt>
          <dd>{branding.hideProductCredit ? 'Hidden' : 'Included'}</dd>
          <dt>Using this default</dt>
          <dd>{siteCount(affectedSites)}</dd>
        </dl>
      )}
    </div>
  );
}

export function InheritingSites({ sites }: { sites: BrandingRecord['affectedSites'] }) {
  // An empty list would leave a focusable box with nothing in it, so a sentence takes its place.
  if (sites.length === 0) return <p>No existing sites use this default. New prospects will use it.</p>;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a long list is scrolled with the keyboard too.
    <ul className={styles.sites} aria-label="Sites using the agency default" tabIndex={0}>
      {sites.map(({ siteUid, name, domain }) => (
        <li key={siteUid}>
          {name} <span className="muted">{domain}</span>
        </li>
      ))}
    </ul>
  );
}
