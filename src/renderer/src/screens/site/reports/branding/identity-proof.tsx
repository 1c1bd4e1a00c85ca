/*
 * Previews an identity as a weekly report would carry it: logo and name above the figures of one
 * site, the footer below. The identity is the form's unsaved draft and changes with each edit,
 * while the figures depend on the site alone. That is the edited site itself or, for the agency
 * default, one picked from those that follow it.
 */
import { useState } from 'react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { WeeklyBrandFigures } from '../weekly/weekly-brand-figures.tsx';
import styles from './branding.module.css';
import { ACCENT, type BrandingRecord, type Identity, validAccent } from './identity.ts';

/** The identity's mark: its logo and its name. */
export function ReportMark({ brand }: { brand: Identity }) {
  // An empty name shows a placeholder until one is typed. The logo's alt is empty because the name
  // stands right beside it.
  return (
    <span className={styles.mark}>
      {brand.logoDataUri && <img src={brand.logoDataUri} alt="" />}
      <strong>{brand.agencyName.trim() || 'Agency name'}</strong>
    </span>
  );
}

interface IdentityProofProps {
  brand: Identity;
  /** Those to choose from, or null where it is the editor's own. */
  sites: BrandingRecord['affectedSites'] | null;
  current: string | null;
}

/** The identity on a site's saved figures. It never reaches a file or the clipboard from here. */
export function IdentityProof({ brand, sites, current }: IdentityProofProps) {
  // current only sets the starting choice; later changes to it don't move the select.
  const [chosen, setChosen] = useState(current ?? '');
  // A choice counts only while its site is in the list. If a reload drops it, siteUid becomes
  // undefined, the select returns to its empty option and a prompt replaces the figures.
  const siteUid = sites ? sites.find((site) => site.siteUid === chosen)?.siteUid : current;
  // The text ' Call us ' with the credit kept gives 'Call us · Prepared with' and the product
  // name. No text and a hidden credit give '', and the footer element is left out.
  const footer = brand.enabled
    ? [brand.footerText?.trim(), !brand.hideProductCredit && `Prepared with ${PRODUCT_NAME}`]
        .filter(Boolean)
        .join(' · ')
    : '';
  return (
    <section className={styles.proof}>
      <h3 className="head">Weekly preview</h3>
      {sites && sites.length > 0 && (
        <SelectField
          label="Preview a site using this default"
          layout="bare"
          value={siteUid ?? ''}
          onChange={setChosen}
          options={[
            { value: '', label: 'Choose a site' },
            ...sites.map((site) => ({ value: site.siteUid, label: site.domain })),
          ]}
        />
      )}
      <section className={styles.paper} aria-label="Weekly branding preview">
        {brand.enabled && (
          <div className={styles.brand} style={{ borderColor: validAccent(brand.accentColor) ?? ACCENT }}>
            <ReportMark brand={brand} />
          </div>
        )}
        <p>Weekly intelligence report</p>
        {siteUid ? (
          <WeeklyBrandFigures key={siteUid} siteUid={siteUid} />
        ) : (
          <p className={styles.faint}>
            {sites && sites.length > 0
              ? 'Choose an inheriting site to preview its saved figures.'
              : 'A site’s weekly figures will appear here when it uses the default.'}
          </p>
        )}
        {footer && <footer>{footer}</footer>}
      </section>
      <p className="muted">Preview only. Page paths stay hidden. Nothing is sent.</p>
    </section>
  );
}
