import type { GooglePropertyList } from '#shared/daemon-registry/outputs/sign-ins.ts';
import {
  ga4PropertiesForSite,
  gscPropertiesForSite,
  normaliseGa4PropertyId,
  normaliseGscProperty,
  type SiteToMatch,
} from '#shared/google-properties.ts';

export type GooglePropertyKind = 'gsc' | 'ga4';

/** What is known of the properties that the signed-in account can read. */
export interface GoogleProperties {
  /** Null until the settings were read */
  connected: boolean | null;
  /** Null while they aren't known */
  lists: GooglePropertyList | null;
  /** Why there is nothing to choose from */
  note: string | null;
}

export interface PropertyOption {
  value: string;
  primary: string;
  secondary: string;
  matchesSite: boolean;
}

export const PROPERTY_KINDS: Readonly<Record<GooglePropertyKind, { one: string; list: string }>> = {
  gsc: { one: 'Search Console property', list: 'Search Console properties' },
  ga4: { one: 'GA4 property', list: 'GA4 properties' },
};

const NORMALISE = { gsc: normaliseGscProperty, ga4: normaliseGa4PropertyId };

/** Whether the account can read a property; null when the list that would tell is missing. */
export function accountSeesProperty(
  kind: GooglePropertyKind,
  value: string,
  lists: GooglePropertyList,
): boolean | null {
  const listed = listedValues(kind, lists);
  return listed && findListed(kind, value, listed) !== undefined;
}

/** Whether the account can read a typed property; null for an empty one, and when the list is missing. */
export function propertyVisibility(
  kind: GooglePropertyKind,
  value: string,
  { lists }: GoogleProperties,
): boolean | null {
  return value.trim() && lists ? accountSeesProperty(kind, value, lists) : null;
}

/** Whether it isn't the property's ID but the one that stands where people look first. */
export function isMeasurementId(kind: GooglePropertyKind, value: string): boolean {
  return kind === 'ga4' && /^G-/i.test(value.trim());
}

/** What to store for a typed property: as the account's list spells it, since Google knows it by no other name. */
export function propertyToStore(
  kind: GooglePropertyKind,
  typed: string,
  { lists }: GoogleProperties,
): string | null {
  const value = typed.trim();
  if (!value) return null;
  return findListed(kind, value, (lists && listedValues(kind, lists)) ?? []) ?? value;
}

export function optionsFor(
  kind: GooglePropertyKind,
  { lists }: GoogleProperties,
  site: SiteToMatch,
): PropertyOption[] {
  if (kind === 'gsc') {
    return gscPropertiesForSite(lists?.gsc ?? [], site.domain).map(({ siteUrl, matchesSite }) => ({
      value: siteUrl,
      primary: siteUrl,
      secondary: siteUrl.startsWith('sc-domain:') ? 'Domain property' : 'URL-prefix property',
      matchesSite,
    }));
  }
  return ga4PropertiesForSite(lists?.ga4 ?? [], site).map(
    ({ propertyId, displayName, accountName, matchesSite }) => ({
      value: propertyId,
      primary: displayName,
      secondary: [propertyId, accountName].filter(Boolean).join(' · '),
      matchesSite,
    }),
  );
}

/** Says which list could not be read. */
export function listProblem(gscError: string | null, ga4Error: string | null): string {
  if (gscError && gscError === ga4Error) {
    return `Could not list Search Console or GA4 properties: ${gscError}`;
  }
  return [
    gscError && `Could not list Search Console properties: ${gscError}`,
    ga4Error && `Could not list GA4 properties: ${ga4Error}`,
  ]
    .filter(Boolean)
    .join(' ');
}

function listedValues(kind: GooglePropertyKind, { gsc, ga4 }: GooglePropertyList): string[] | null {
  return kind === 'gsc'
    ? (gsc?.map(({ siteUrl }) => siteUrl) ?? null)
    : (ga4?.map(({ propertyId }) => propertyId) ?? null);
}

function findListed(kind: GooglePropertyKind, value: string, listed: readonly string[]): string | undefined {
  const normalise = NORMALISE[kind];
  return listed.find((own) => normalise(own) === normalise(value));
}
