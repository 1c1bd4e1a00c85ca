/*
 * Checks the life of a site in the workspace: adding and updating it, looking it up, linking its
 * repository, keeping its service terms and time zone, hiding it during removal and promoting a
 * prospect. Each test makes its own store and goes through the public functions, with raw SQL just
 * where a state has to be forced. Many call `upsertSite` repeatedly with the same slug and
 * address, which reaches the same site again. What recurs is the difference between a field left
 * out, a null and a value.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { run } from '../query.ts';
import { promoteProspectToClient } from './promote-prospect.ts';
import { SITE_PURGE_MARKER_PREFIX } from './site-removal.ts';
import { getSiteServiceTerms } from './site-service-terms.ts';
import {
  getSite,
  getSiteByDomain,
  getSiteBySlug,
  getSiteIncludingHidden,
  listSites,
  setSiteTimeZone,
  updateSiteRepo,
} from './sites.ts';
import { type SiteInput, upsertSite } from './upsert-site.ts';

/**
 * The smallest input the tests use. Spreading it into a later upsert finds the same site by its
 * domain or slug.
 */
const bakery: SiteInput = { slug: 'bakery', name: 'Bakery', url: 'https://bakery.example/' };

test('a new site takes its domain from its address and every default', () => {
  const store = workspaceStore();
  const site = upsertSite(store, {
    slug: ' Bakery ',
    name: 'Bakery',
    url: 'https://WWW.Bakery.example/home',
  });
  expect(site).toMatchObject({
    slug: 'bakery',
    domain: 'bakery.example',
    client_group: 'own_app',
    cadence_mode: 'sprint_and_hold',
    publish_policy: 'pull-request',
    default_location_code: 2036,
    language_code: 'en',
    brand_exclude_flags: 'i',
    tags_json: '[]',
    build_config_json: '{}',
    key_events_json: '[]',
    gsc_segmentation_json: null,
    monthly_budget_micros: 2_000_000,
    has_repo: 0,
    time_zone: null,
  });
  expect(getSiteBySlug(store, ' Bakery ')).toEqual(site);
  // The lookup takes a whole address and reduces it like the upsert does, so another scheme and
  // path still match.
  expect(getSiteByDomain(store, 'http://www.bakery.example/contact')).toEqual(site);
  expect(getSiteByDomain(store, ' ')).toBeNull();
});

test('an update keeps what is left out, clears what is null and never clears a lasting setting', () => {
  const store = workspaceStore();
  // Fills fields of both sorts: ones that null can clear and ones that it cannot.
  const before = upsertSite(store, {
    ...bakery,
    client_group: 'local_client',
    tags: ['food'],
    sitemap_url: 'https://bakery.example/sitemap.xml',
    gsc_property: 'sc-domain:bakery.example',
    gsc_segmentation: { towns: ['Perth'] },
    time_zone: 'Australia/Perth',
    has_gbp: true,
  });
  // Null is given for four settings; tags, search property, time zone and `has_gbp` are left out
  // and must stay.
  const after = upsertSite(store, {
    ...bakery,
    name: 'The Bakery',
    client_group: null,
    sitemap_url: null,
    gsc_segmentation: null,
    monthly_budget_micros: null,
  });
  // `client_group` is still 'local_client' despite its null, while the other three are cleared.
  // `updated_at` is taken from the result because it may move.
  expect(after).toEqual({
    ...before,
    name: 'The Bakery',
    sitemap_url: null,
    gsc_segmentation_json: null,
    monthly_budget_micros: null,
    updated_at: after.updated_at,
  });
});

test('a site is found by id, then domain, then slug, and keeps its id', () => {
  const store = workspaceStore();
  const first = siteIn(store, { site_uid: 'first', slug: 'one', url: 'https://one.example' });
  const second = siteIn(store, { slug: 'two', url: 'https://two.example' });
  // Neither the id 'new' nor the new domain is known, so the slug 'two' finds the second site,
  // which takes the new domain and keeps its id.
  const bySlug = upsertSite(store, {
    site_uid: 'new',
    slug: 'two',
    name: 'Two',
    url: 'https://moved.example',
  });
  expect(bySlug).toMatchObject({ site_uid: second, domain: 'moved.example' });
  // Here the domain matches the first site, which is renamed to 'uno'; the unknown id is not
  // adopted.
  const byDomain = upsertSite(store, {
    site_uid: 'new',
    slug: 'uno',
    name: 'One',
    url: 'https://one.example',
  });
  expect(byDomain).toMatchObject({ site_uid: first, slug: 'uno' });
  // The id picks the first site, but the slug 'two' belongs to the second, so the unique slug
  // stops the update.
  expect(() =>
    upsertSite(store, { site_uid: first, slug: 'two', name: 'One', url: 'https://one.example' }),
  ).toThrow('sites.slug');
  expect(listSites(store)).toHaveLength(2);
});

// Each row holds a title, the fields of the first upsert, those of the second, and the path and
// flag expected after both. Clearing a path resets the flag if there was a path to clear; a flag
// set without one is left as it was.
test.each([
  ['a new path links', {}, { repo_path: '/code/site' }, ['/code/site', 1]],
  ['the flag given wins over the path', {}, { repo_path: '/code/site', has_repo: false }, ['/code/site', 0]],
  ['a null path unlinks', { repo_path: '/code/site' }, { repo_path: null }, [null, 0]],
  ['a flag set by hand stays', { has_repo: true }, { repo_path: null }, [null, 1]],
  ['nothing given changes nothing', { repo_path: '/code/site' }, {}, ['/code/site', 1]],
])('repository: %s', (_, before, after, [path, linked]) => {
  const store = workspaceStore();
  upsertSite(store, { ...bakery, ...before });
  expect(upsertSite(store, { ...bakery, ...after })).toMatchObject({ repo_path: path, has_repo: linked });
});

test('updateSiteRepo links and unlinks, and clears neither framework nor folder', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  // Giving a path sets `has_repo` to 1 without the caller naming the flag.
  expect(
    updateSiteRepo(store, site, { repoPath: '/code', framework: 'astro', appSubdir: 'web' }),
  ).toMatchObject({
    repo_path: '/code',
    has_repo: 1,
  });
  // Unlinking resets path and flag together. The null framework and the omitted folder both leave
  // the stored values.
  expect(updateSiteRepo(store, site, { repoPath: '', framework: null })).toMatchObject({
    repo_path: null,
    has_repo: 0,
    framework: 'astro',
    app_subdir: 'web',
  });
  expect(updateSiteRepo(store, 'absent', { repoPath: null })).toBeNull();
});

test('service terms live apart from the segment rules, once each and in order', () => {
  const store = workspaceStore();
  // The terms come in among the rules, as older callers send them. 7 is no text, and 'bread '
  // equals 'Bread' once trimmed and lower-cased, so 'Bread' and 'Cakes' remain.
  const site = siteIn(store, {
    ...bakery,
    gsc_segmentation: { service_terms: ['Bread', 7, 'bread ', '', 'Cakes'] },
  });
  // The terms were the sole member, so no rules are left and null is stored instead of an empty
  // object.
  expect(getSite(store, site)?.gsc_segmentation_json).toBeNull();
  expect(getSiteServiceTerms(store, site)).toEqual(['Bread', 'Cakes']);

  // Terms given on their own beat those among the rules: 'Rolls' is kept, 'Pies' is ignored and
  // the number 5 is dropped.
  upsertSite(store, {
    ...bakery,
    gsc_segmentation: { service_terms: ['Pies'], towns: [] },
    service_terms: ['Rolls', 5 as unknown as string],
  });
  expect(getSite(store, site)?.gsc_segmentation_json).toBe('{"towns":[]}');
  // Leaving the terms out keeps the stored ones.
  upsertSite(store, bakery);
  expect(getSiteServiceTerms(store, site)).toEqual(['Rolls']);

  // 121 characters is one too many. The error comes after the old terms were deleted, so the
  // checks below prove that the transaction took back both that and the new name.
  expect(() =>
    upsertSite(store, { ...bakery, name: 'Lost', service_terms: ['Buns', 'x'.repeat(121)] }),
  ).toThrow('A service term can be at most 120 characters.');
  expect(getSite(store, site)?.name).toBe('Bakery');
  expect(getSiteServiceTerms(store, site)).toEqual(['Rolls']);
  // Exactly 120 characters still pass.
  upsertSite(store, { ...bakery, service_terms: ['x'.repeat(120)] });
  expect(getSiteServiceTerms(store, site)).toEqual(['x'.repeat(120)]);
  // Null, unlike a missing field, removes the terms.
  upsertSite(store, { ...bakery, service_terms: null });
  expect(getSiteServiceTerms(store, site)).toEqual([]);
});

test('only the canonical name of a time zone is stored', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  expect(setSiteTimeZone(store, site, 'Australia/Perth')?.time_zone).toBe('Australia/Perth');
  // A zone must equal its canonical name exactly. The lower-case and the padded Perth resolve but
  // differ from it, `Australia/ACT` is an alias, `+1000` resolves to an offset with a colon, and
  // `Mars/Base` does not resolve.
  for (const zone of ['australia/perth', ' Australia/Perth', 'Australia/ACT', '+1000', 'Mars/Base', '']) {
    expect(() => setSiteTimeZone(store, site, zone)).toThrow(
      `"${zone}" is not a time zone this computer knows.`,
    );
  }
  // None of the refused zones replaced the stored one.
  expect(getSite(store, site)?.time_zone).toBe('Australia/Perth');
  expect(setSiteTimeZone(store, site, null)?.time_zone).toBeNull();
  expect(setSiteTimeZone(store, 'absent', null)).toBeNull();
});

test('a site under removal is hidden, and its slug, domain and id stay blocked until its marker goes', () => {
  const store = workspaceStore();
  const site = siteIn(store, bakery);
  const marker = SITE_PURGE_MARKER_PREFIX + site;
  // A marker that is not JSON lies beside the real one, so the lookup by slug and domain has to
  // pass over it without failing.
  store.setMeta(`${SITE_PURGE_MARKER_PREFIX}other`, 'not JSON');
  store.setMeta(marker, JSON.stringify({ identity: { slug: 'bakery', domain: 'bakery.example' } }));
  // The empty list spreads to nothing, which leaves the three nulls of the lookups.
  expect([
    getSite(store, site),
    getSiteBySlug(store, 'bakery'),
    getSiteByDomain(store, 'bakery.example'),
    ...listSites(store),
  ]).toEqual([null, null, null]);
  expect(getSiteIncludingHidden(store, site)?.slug).toBe('bakery');

  const refusal = expect.objectContaining({
    code: 'conflict',
    details: { reason: 'site_purge_in_progress' },
  });
  // Slug and domain are new here; the id alone causes the refusal.
  expect(() =>
    upsertSite(store, { ...bakery, slug: 'new', url: 'https://new.example', site_uid: site }),
  ).toThrow(refusal);
  // With the rows gone the markers remain, as when a removal has deleted the site but not yet
  // ended.
  run(store.db, 'DELETE FROM sites');
  // One case each for slug, domain and id. The last id is blocked by its marker's key, as that
  // marker's value cannot be read as JSON.
  for (const returning of [
    { slug: 'bakery', url: 'https://new.example' },
    { slug: 'new', url: 'https://bakery.example' },
    { slug: 'new', url: 'https://new.example', site_uid: site },
    { slug: 'new', url: 'https://new.example', site_uid: 'other' },
  ]) {
    expect(() => upsertSite(store, { name: 'Again', ...returning })).toThrow(refusal);
  }
  // Once the marker is gone, the same slug and domain can be used again.
  run(store.db, 'DELETE FROM workspace_meta WHERE key = :marker', { marker });
  expect(upsertSite(store, bakery).slug).toBe('bakery');
});

test('sites are listed by name in byte order, by group and by repository', () => {
  const store = workspaceStore();
  siteIn(store, { name: 'alpha', client_group: 'prospect' });
  siteIn(store, { name: 'Zeta', repo_path: '/code' });
  siteIn(store, { name: 'Beta' });
  const names = (filter?: Parameters<typeof listSites>[1]) =>
    listSites(store, filter).map((site) => site.name);
  // In byte order capitals sort before small letters, so 'Zeta' comes ahead of 'alpha'.
  expect(names()).toEqual(['Beta', 'Zeta', 'alpha']);
  expect(names({ clientGroup: 'prospect' })).toEqual(['alpha']);
  expect(names({ hasRepo: true })).toEqual(['Zeta']);
  // False asks for sites without a repository; it differs from leaving the filter out.
  expect(names({ hasRepo: false, clientGroup: '' })).toEqual(['Beta', 'alpha']);
});

test('a prospect becomes a client in place, once', () => {
  const store = workspaceStore();
  const site = siteIn(store, {
    ...bakery,
    client_group: 'prospect',
    cadence_mode: 'prospect_only',
    prospect_expires_at: '2026-12-31',
    gsc_property: 'sc-domain:bakery.example',
    framework: 'astro',
  });
  // A slug of blanks is refused, and the site stays a prospect, or the next call would fail.
  expect(() => promoteProspectToClient(store, site, { slug: ' ' })).toThrow(
    'Promoted site slug must be non-empty.',
  );
  // The new slug is trimmed and lower-cased. Null clears the search property, while the framework,
  // not mentioned, stays.
  const client = promoteProspectToClient(store, site, {
    slug: 'Bread ',
    gscProperty: null,
    repoPath: '/code',
  });
  expect(client).toMatchObject({
    site_uid: site,
    slug: 'bread',
    client_group: 'local_client',
    cadence_mode: 'sprint_and_hold',
    prospect_expires_at: null,
    gsc_property: null,
    framework: 'astro',
    has_repo: 1,
  });
  // The group has changed, so a second promotion is refused.
  expect(() => promoteProspectToClient(store, site)).toThrow(
    'Site "bread" has client_group "local_client" and is not a prospect.',
  );
  // An unknown id throws here, whereas `setSiteTimeZone` and `updateSiteRepo` answer null.
  expect(() => promoteProspectToClient(store, 'absent')).toThrow('Site absent not found.');
});
