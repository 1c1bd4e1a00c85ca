import { getSiteServiceTerms } from '#engine/storage/workspace/site-service-terms.ts';
import { canonicalSiteTimeZone } from '#engine/storage/workspace/site-time-zone.ts';
import { getSiteByDomain, getSiteBySlug, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { type SiteInput, upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { alreadyExists } from '#shared/errors/database-error.ts';
import { hasUnseen } from '#shared/unseen-characters.ts';
import { noteCode } from '../repositories/note-code.ts';
import { assertShortEnough } from '../server/record-size.ts';
import type { ServiceContext } from '../service-context.ts';
import { readSetting } from '../settings/workspace-settings.ts';
import { deleteSearchFindings } from './delete-search-findings.ts';
import { deleteFaults } from './faulty-settings.ts';
import { followSettings } from './follow-settings.ts';
import { spelledAsKept } from './property-spelling.ts';
import { requireSite } from './require-site.ts';
import { homePage, hostIn, webAddress } from './site-address.ts';
import { type SiteSettings, storedSettings } from './site-settings.ts';

const LONGEST_NAME = 120;

export async function createSite(
  service: ServiceContext,
  input: DaemonInput<'sites.create'>,
): Promise<SiteRow> {
  const { workspace } = service.stores;
  const { slug, name, domain: typedDomain, url, ...settings } = input;
  const { defaultMonthlySiteCapMicros } = readSetting(service.stores.control, 'spend.caps');
  const domain = hostIn(typedDomain || url);
  if (getSiteByDomain(workspace, domain)) throw alreadyExists(['sites.domain']);
  if (getSiteBySlug(workspace, slug)) throw alreadyExists(['sites.slug']);
  const site = saveSite(workspace, {
    // Null is a choice: no cap of its own.
    ...storedSettings({ monthlyBudgetMicros: defaultMonthlySiteCapMicros, ...settings }, null),
    slug,
    name: givenName(name),
    domain,
    url: url ? webAddress(url) : homePage(typedDomain),
  });
  followSettings(service, site);
  await noteCode(service.stores, [site]);
  return site;
}

/** Changes what is given. Null clears a setting. */
export async function updateSite(
  service: ServiceContext,
  input: DaemonInput<'sites.update'>,
): Promise<SiteRow> {
  const { workspace } = service.stores;
  const { siteUid, slug, name, domain, url, timeZone, ...settings } = input;
  const property = settings.gscProperty;
  const site = requireSite(workspace, { siteUid });
  if (Object.keys(input).length === 1) return site;
  const place = {
    url: url === undefined ? site.url : webAddress(url),
    domain: domain === undefined ? site.domain : hostIn(domain),
  };
  const updated = saveSite(workspace, {
    ...storedSettings({ ...leftBehind(site, place.domain), ...settings }, site),
    site_uid: siteUid,
    slug: slug ?? site.slug,
    name: name === undefined ? site.name : givenName(name),
    ...place,
    gsc_property: property && spelledAsKept(service.stores.gsc, siteUid, property),
    // The store refuses a zone that has no canonical name.
    time_zone: timeZone && (canonicalSiteTimeZone(timeZone) ?? timeZone),
  });
  deleteFaults(workspace, site, updated);
  if (updated.gsc_property !== site.gsc_property) deleteSearchFindings(workspace, siteUid);
  followSettings(service, updated);
  await noteCode(service.stores, [updated]);
  service.mirrors.keepUp();
  return updated;
}

/** What names a place at the domain that a site leaves. At the new one it is looked for again. */
function leftBehind(site: SiteRow, domain: string): SiteSettings {
  const isLeft = (address: string | null) =>
    domain !== site.domain && normalizeDomain(address) === site.domain;
  return {
    ...(isLeft(site.sitemap_url) && { sitemapUrl: null }),
    ...(isLeft(site.bing_site_url) && { bingSiteUrl: null }),
  };
}

/** Every list of the sites has all of each, so that a single one could keep the owner from seeing any. */
function saveSite(workspace: WorkspaceStore, input: SiteInput): SiteRow {
  return joinWrites(workspace.db, () => {
    const site = upsertSite(workspace, input);
    const serviceTerms = getSiteServiceTerms(workspace, site.site_uid);
    assertShortEnough({ ...site, serviceTerms }, 'All that is set for the site');
    return site;
  });
}

export function givenName(typed: string): string {
  // Text from a PDF or a Mac's files often has its accents apart from their letters, and no search would find it.
  const name = typed.trim().normalize('NFC');
  const problem =
    name === ''
      ? 'A site needs a name.'
      : name.length > LONGEST_NAME
        ? `The name is too long: a site's name has ${LONGEST_NAME} characters at most.`
        : hasUnseen(name) && 'The name holds line breaks or other characters that cannot be seen.';
  if (problem) throw new AppError('invalid_input', problem, { field: 'name' });
  return name;
}
