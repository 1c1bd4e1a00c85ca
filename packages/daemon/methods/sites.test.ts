import { expect, test, vi } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { getDailySegments } from '#engine/storage/warehouse/daily-figures.ts';
import { replaceQueryPartition } from '#engine/storage/warehouse/partitions.ts';
import { deleteStaleClassifications } from '#engine/storage/warehouse/query-classifications.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { saveRulesetInForce } from '#engine/storage/workspace/sites.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { startWorld, type World } from '#test/world/world.ts';

/** The site once its queries are sorted by the rules in force. */
function sorted({ call }: World, siteUid: string) {
  return vi.waitFor(
    async () => {
      const found = await call('sites.get', { siteUid });
      expect(found.site.gsc_ruleset_hash).toBe(found.segmentation.rulesetHash);
      return found;
    },
    { timeout: 60_000 },
  );
}

const acme = { slug: 'acme', name: 'Acme Plumbing', domain: 'acme.example', url: 'https://acme.example' };

test('a site is kept with its bare host, found by either key and listed by group', async () => {
  const world = await startWorld();
  const { site } = await world.call('sites.create', {
    ...acme,
    domain: ' HTTPS://www.Acme.example/contact?from=card ',
    url: 'acme.example',
    clientGroup: 'local_client',
    monthlyBudgetMicros: null,
  });
  expect(site).toMatchObject({
    domain: 'acme.example',
    url: 'https://acme.example',
    monthly_budget_micros: null,
  });
  await world.call('sites.create', { ...acme, slug: 'other', domain: 'other.example' });

  await world.restart();
  const { site_uid: siteUid } = site;
  const found = await world.call('sites.get', { slug: 'ACME' });
  expect(found.site.site_uid).toBe(siteUid);
  expect(await world.call('sites.get', { siteUid })).toEqual(found);
  const { sites } = await world.call('sites.list', { clientGroup: 'local_client' });
  expect(sites.map((row) => row.site_uid)).toEqual([siteUid]);
  expect((await world.call('sites.list')).sites).toHaveLength(2);
  await expect(world.call('sites.get', {})).rejects.toMatchObject({ code: 'invalid_input' });
  await expect(world.call('sites.get', { siteUid: 'none' })).rejects.toMatchObject({ code: 'not_found' });
});

test.each([
  ['https://me:secret@www.acme.example/contact', 'https://www.acme.example'],
  ['acme.example/contact?from=card', 'https://acme.example'],
])('without an address of its own, a site added as %s begins at %s', async (domain, url) => {
  const { call } = await startWorld();
  const { site } = await call('sites.create', { ...acme, domain, url: '' });
  expect(site).toMatchObject({ domain: 'acme.example', url });
});

test('settings too long for a list of all sites are refused, and leave nothing behind', async () => {
  const { call } = await startWorld();
  const { site } = await call('sites.create', acme);
  const serviceTerms = Array.from({ length: 10_000 }, (_, at) => `service number ${at}`);
  const tooLong = { code: 'invalid_input', details: { reason: 'too_long' } };
  await expect(call('sites.update', { siteUid: site.site_uid, serviceTerms })).rejects.toMatchObject(tooLong);
  const other = { ...acme, slug: 'other', domain: 'other.example', tags: serviceTerms };
  await expect(call('sites.create', other)).rejects.toMatchObject(tooLong);
  expect((await call('sites.list')).sites).toEqual([site]);
});

test('a taken slug or domain is refused, and its site stays as it was', async () => {
  const { call } = await startWorld();
  await call('sites.create', acme);
  const other = { slug: 'other', name: 'Other', domain: 'other.example', url: 'https://other.example' };
  const { site } = await call('sites.create', other);
  const sites = async () =>
    (await call('sites.list')).sites.map(({ slug, name, domain }) => [slug, name, domain]);
  const before = await sites();

  const slugTaken = { code: 'conflict', message: 'A site with that short name (slug) already exists.' };
  const domainTaken = { code: 'conflict', message: 'A site with that domain already exists.' };
  await expect(call('sites.create', { ...acme, domain: 'new.example' })).rejects.toMatchObject(slugTaken);
  await expect(call('sites.create', { ...acme, slug: 'new' })).rejects.toMatchObject(domainTaken);
  const siteUid = site.site_uid;
  await expect(call('sites.update', { siteUid, slug: 'Acme' })).rejects.toMatchObject(slugTaken);
  await expect(call('sites.update', { siteUid, domain: 'www.acme.example' })).rejects.toMatchObject(
    domainTaken,
  );
  expect(await sites()).toEqual(before);
});

test('an update keeps what is absent and clears what is null', async () => {
  const world = await startWorld();
  const { call } = world;
  const { site } = await call('sites.create', {
    ...acme,
    tags: ['trade'],
    hasGbp: true,
    repoPath: '/code/acme',
    ga4PropertyId: '123',
    serviceTerms: ['plumber'],
  });
  const { site_uid: siteUid } = site;
  const before = await sorted(world, siteUid);
  expect(await call('sites.update', { siteUid })).toEqual({ site: before.site });

  const changes = { siteUid, name: 'Acme', ga4PropertyId: null, timeZone: 'australia/perth' };
  expect((await call('sites.update', changes)).site).toMatchObject({
    name: 'Acme',
    slug: 'acme',
    tags_json: '["trade"]',
    has_gbp: 1,
    repo_path: '/code/acme',
    ga4_property_id: null,
    time_zone: 'Australia/Perth',
  });
  expect((await call('sites.update', { siteUid, timeZone: null })).site.time_zone).toBeNull();
  expect((await call('sites.get', { siteUid })).segmentation.serviceTerms).toEqual(['plumber']);

  // As it is after a move from another system.
  const repoPath = 'C:\\code\\acme';
  run(world.service.context.stores.workspace.db, 'UPDATE sites SET repo_path = :repoPath', { repoPath });
  expect((await call('sites.update', { siteUid, name: 'Acme Perth', repoPath })).site).toMatchObject({
    name: 'Acme Perth',
    repo_path: repoPath,
  });
});

test('a value that would break the reports of a site is refused', async () => {
  const { call } = await startWorld();
  const { site } = await call('sites.create', acme);
  const { site_uid: siteUid } = site;
  const refused: [Partial<DaemonInput<'sites.update'>>, RegExp][] = [
    [{ name: ' ' }, /needs a name/],
    [{ name: 'x'.repeat(121) }, /^The name is too long/],
    [{ name: 'Acme\u202Egnibmulp' }, /cannot be seen/],
    [{ name: 'Acme\nPlumbing' }, /cannot be seen/],
    [{ timeZone: 'Australia/Nowhere' }, /^"Australia\/Nowhere" is not a time zone this computer knows/],
    [{ timeZone: 'EST' }, /^"EST" is not a time zone/],
    [{ brandExcludeRegex: '(acme' }, /can't be read/],
    [{ brandExcludeRegex: '^(a+)+$' }, /takes too long/],
    [{ domain: 'acme plumbing' }, /^"acme plumbing" is not a web address/],
    [{ domain: 'acme.com,au' }, /is not a web address/],
    [{ url: 'https://acme.com,au' }, /is not a web address/],
    ...['localhost', 'http://192.168.1.20/', '127.1', '[::1]', 'printer.local', 'https:/acme.example'].map(
      (domain) => [{ domain }, /is on this computer or a private network/] as [object, RegExp],
    ),
    [{ url: 'http://localhost:3000' }, /is on this computer or a private network/],
    [{ url: 'ftp://acme.example' }, /is not a web address/],
    [{ url: 'https://ftp://acme.example' }, /is not a web address/],
    [{ serviceAreaTerms: ['x'.repeat(121)] }, /at most 120 characters/],
    [{ repoPath: 'code/acme' }, /is not the whole path of a folder/],
    [{ sitemapUrl: '/sitemap.xml' }, /is not a web address/],
    [{ sitemapUrl: 'javascript:alert(1)' }, /is not a web address/],
    [{ countryCode: 'Perth' }, /^"Perth" is not a country/],
    [{ slug: '../../x' }, /is made of letters, digits and hyphens/],
  ];
  for (const [change, message] of refused) {
    const refusal = { code: 'invalid_input', message: expect.stringMatching(message) };
    await expect(call('sites.update', { siteUid, ...change })).rejects.toMatchObject(refusal);
  }
  // Marks that only join or separate letters are part of some names.
  const joined = 'نان\u200Cوایی';
  expect((await call('sites.update', { siteUid, name: joined })).site.name).toBe(joined);
  await call('sites.update', { siteUid, name: 'Cafe\u0301 Acme' });
  expect(await call('portfolio.list', { search: 'caf\u00E9' })).toMatchObject({ total: 1 });
  const staging = await call('sites.update', {
    siteUid,
    url: 'https://me:secret@acme.example/new',
    sitemapUrl: 'https://me:secret@acme.example/sitemap.xml',
    bingSiteUrl: 'https://me:secret@acme.example/',
    countryCode: 'AU',
  });
  expect(staging.site).toMatchObject({
    url: 'https://acme.example/new',
    sitemap_url: 'https://acme.example/sitemap.xml',
    bing_site_url: 'https://acme.example/',
    country_code: 'aus',
  });
  // A blank pattern would match every search.
  expect(
    (await call('sites.update', { siteUid, brandExcludeRegex: ' ' })).site.brand_exclude_regex,
  ).toBeNull();
});

test("a site's queries follow its rules, also those of its locations and after a crash", async () => {
  const world = await startWorld();
  const { site } = await world.call('sites.create', { ...acme, gscProperty: 'sc-domain:acme.example' });
  const { site_uid: siteUid } = site;
  await sorted(world, siteUid);
  const { gsc } = world.service.context.stores;
  expect(getCurrentSource(gsc, siteUid)?.property).toBe('sc-domain:acme.example');
  const texts = ['acme', 'plumber fremantle', 'fremantle markets', 'blocked drain'];
  const day = { siteUid, date: '2026-12-01', dataState: 'final', filterScope: 'unfiltered' };
  replaceQueryPartition(gsc, {
    ...day,
    rows: texts.map((query) => ({ query, clicks: 1, impressions: 1, position: 1 })),
  });
  const segments = async () => {
    const { segmentation } = await sorted(world, siteUid);
    const rows = getDailySegments(world.service.context.stores.gsc, siteUid, segmentation.rulesetHash);
    return Object.fromEntries(rows.map((row) => [row.primary_segment, row.query_count]));
  };

  await world.call('sites.update', { siteUid, brandExcludeRegex: 'acme' });
  expect(await segments()).toEqual({ brand: 1, general_service_guide: 3 });
  const place = { siteUid, label: 'Acme', serviceAreas: ['Fremantle', 'fremantle '] };
  const { location } = await world.call('locations.upsert', place);
  expect(await segments()).toEqual({ brand: 1, core_local: 2, general_service_guide: 1 });
  await world.call('sites.update', { siteUid, serviceTerms: ['Plumber'] });
  expect(await segments()).toEqual({ brand: 1, core_local: 1, general_service_guide: 2 });
  expect((await sorted(world, siteUid)).segmentation).toMatchObject({
    serviceAreaTerms: null,
    serviceTerms: ['Plumber'],
    defaultServiceAreaTerms: ['Fremantle'],
    effectiveServiceAreaTerms: ['Fremantle'],
  });
  await world.call('sites.update', { siteUid, serviceAreaTerms: ['Bunbury'], serviceTerms: null });
  expect(await segments()).toEqual({ brand: 1, ambiguous_out_of_area: 2, general_service_guide: 1 });

  // As a crash leaves it: the rules have changed, and the queries are still sorted by those before.
  await world.call('sites.update', { siteUid, serviceAreaTerms: null });
  await sorted(world, siteUid);
  deleteStaleClassifications(world.service.context.stores.gsc, siteUid, 'before');
  saveRulesetInForce(world.service.context.stores.workspace, siteUid, 'before');
  await world.restart();
  await world.call('runs.runDue');
  expect(await segments()).toEqual({ brand: 1, core_local: 2, general_service_guide: 1 });

  await world.call('locations.delete', { id: location.id });
  expect(await segments()).toEqual({ brand: 1, general_service_guide: 3 });
});
