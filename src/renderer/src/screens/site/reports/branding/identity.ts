/*
 * Holds the rules an identity has to meet, shared by the form, its draft, the preview and saving.
 * Accent and logo are checked on entry, and normalise gives the one shape in which drafts are
 * compared and sent.
 */
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { sanitizeLogoDataUri } from '#shared/reports/white-label.ts';

export type BrandingRecord = BridgeResult<'reports.getBranding'>;
export type Identity = BrandingRecord['branding'];

/** Where a site's identity comes from. The agency's own is never inherited. */
export type Source = 'inherit' | 'custom' | 'none';

export const PLAIN: Identity = { enabled: false, agencyName: '' };
export const ACCENT = '#1d4ed8';
export const LOGO_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/svg+xml'];

/**
 * 375 × 1024, the 375 KB of the messages.
 */
const MOST_BYTES = 384_000;
/**
 * 384,000 bytes make 512,000 base64 characters before the data: prefix is counted, so a file right
 * at the byte limit can still fail this one.
 */
const MOST_CHARACTERS = 512_000;

export function validAccent(value: string | null | undefined): string | null {
  return value && /^#[0-9a-f]{6}$/i.test(value) ? value : null;
}

/** As it is saved, so that two that mean the same are the same. */
export function normalise(values: Identity) {
  // Drafts are compared as JSON text, so the fixed key order and null in place of undefined
  // matter. ' Acme ', '#1D4ED8' and a blank footer become 'Acme', '#1d4ed8' and null.
  return {
    enabled: true,
    agencyName: values.agencyName.trim(),
    accentColor: values.accentColor?.trim().toLowerCase() || ACCENT,
    footerText: values.footerText?.trim() || null,
    hideProductCredit: values.hideProductCredit ?? false,
    logoDataUri: values.logoDataUri || null,
  };
}

/** "1 site", "1200 sites" */
export function siteCount({ length }: BrandingRecord['affectedSites']): string {
  return `${length} ${length === 1 ? 'site' : 'sites'}`;
}

/** The logo as it will stand in the reports. */
export async function readLogo(file: File): Promise<string> {
  if (!LOGO_TYPES.includes(file.type) || file.size === 0 || file.size > MOST_BYTES) {
    throw new Error('Choose a PNG, JPEG, WebP or static SVG under 375 KB.');
  }
  const logo = sanitizeLogoDataUri(await dataUri(file));
  if (logo === null || logo.length > MOST_CHARACTERS) throw new Error('Choose an image under 375 KB.');
  return logo;
}

/**
 * Turns the reader's events into a promise, so that a failed read rejects and its message reaches
 * the logo error.
 */
function dataUri(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(new Error('Could not read this image.'));
    reader.readAsDataURL(file);
  });
}
