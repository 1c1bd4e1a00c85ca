import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import { parseDollars } from '../../../components/format/money.ts';
import { type GoogleProperties, propertyToStore } from '../../../components/google/google-property-lists.ts';
import { type ClientGroup, siteGroupChange } from '../../../components/site/site-groups.ts';
import { addressChange } from './website-address.ts';

/** A site's profile as its form shows it. */
export interface ProfileValues {
  name: string;
  address: string;
  group: ClientGroup;
  gscProperty: string;
  ga4PropertyId: string;
  brandRegex: string;
  repoPath: string;
  cap: string;
  hasProfile: boolean;
  hasGrid: boolean;
}

type SiteCap = { ok: true; micros: number | null } | { ok: false; message: string };

const MICROS_PER_DOLLAR = 1_000_000;
/** What a new site begins with. */
const USUAL_CAP_MICROS = 2 * MICROS_PER_DOLLAR;

export function profileValues(site: SiteRecord | undefined): ProfileValues {
  return {
    name: site?.name ?? '',
    address: site?.url ?? '',
    group: site?.client_group ?? 'custom',
    gscProperty: site?.gsc_property ?? '',
    ga4PropertyId: site?.ga4_property_id ?? '',
    brandRegex: site?.brand_exclude_regex ?? '',
    repoPath: site?.repo_path ?? '',
    cap: siteCapUsdText(site ? site.monthly_budget_micros : USUAL_CAP_MICROS),
    hasProfile: site?.has_gbp ?? false,
    hasGrid: site?.has_local_grid ?? false,
  };
}

/** What a save sends. A cap that can't be read is thrown as the sentence to tell. */
export function profileChanges(
  site: SiteRecord,
  values: ProfileValues,
  google: GoogleProperties,
): Omit<BridgeInput<'sites.update'>, 'siteUid'> {
  const repoPath = values.repoPath.trim();
  return {
    ...siteGroupChange(site.client_group, values.group),
    ...capChange(site, values.cap),
    ...addressChange(site, values.address),
    name: values.name.trim(),
    gsc_property: propertyToStore('gsc', values.gscProperty, google),
    ga4_property_id: propertyToStore('ga4', values.ga4PropertyId, google),
    brand_exclude_regex: values.brandRegex.trim() || null,
    repo_path: repoPath || null,
    has_repo: repoPath !== '',
    has_gbp: values.hasProfile,
    has_local_grid: values.hasGrid,
  };
}

function capChange(site: SiteRecord, text: string): { monthly_budget_micros?: number | null } {
  if (text === siteCapUsdText(site.monthly_budget_micros)) return {};
  const cap = parseSiteCapUsd(text);
  if (!cap.ok) throw new Error(cap.message);
  return { monthly_budget_micros: cap.micros };
}

/** Null is no cap of the site's own, 0 no paid checks. */
export function parseSiteCapUsd(text: string): SiteCap {
  const typed = text.trim();
  if (/^(US\$\s*)?\$?$/i.test(typed)) return { ok: true, micros: null };
  const micros = parseDollars(typed);
  if (micros !== null) return { ok: true, micros };
  return {
    ok: false,
    message: `The monthly cap must be an amount in US$ such as 2.00, 0 for no paid checks, or empty for no site cap ("${typed}" is not). Nothing was saved.`,
  };
}

/** In cents, and beyond them only where there is more: a cap of US$0.004 isn't "0.00", which forbids paid checks. */
export function siteCapUsdText(micros: number | null): string {
  return micros === null ? '' : (micros / MICROS_PER_DOLLAR).toFixed(6).replace(/0{1,4}$/, '');
}
