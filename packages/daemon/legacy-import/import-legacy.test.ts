/*
 * Imports folders of an older tool's files into a test world and compares what the plan announces
 * with what the stores hold afterwards. A call without `dryRun: false` only plans; the real import
 * then writes to the workspace and to the store of spending. The tests repeat imports, break one
 * off halfway and feed in faulty files, to show that nothing comes in twice and that one bad entry
 * doesn't hold up the rest.
 */
import { cpSync, mkdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { all } from '#engine/storage/query.ts';
import { getKeywordMetricsForSite } from '#engine/storage/spend/keyword-metrics.ts';
import { listSpendLedger } from '#engine/storage/spend/spend-ledger.ts';
import { todaySpendMicros } from '#engine/storage/spend/spend-sums.ts';
import { getSiteByDomain, listSites } from '#engine/storage/workspace/sites.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { startWorld } from '#test/world/world.ts';

const sample = join(import.meta.dirname, 'sample');
const googleConfigPath = join(sample, 'google-config.json');

test('an old portfolio is shown first, comes in whole, and never twice', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace, dfs } = world.service.context.stores;
  // Has the same domain as a site of the sample under other details, so the import meets a site
  // that is already there.
  await world.call('sites.create', {
    slug: 'bell',
    name: 'Bellwren Early Learning',
    domain: 'bellwren.example',
    url: '',
    repoPath: '/code/bell',
  });
  // Expected of the plan and of the real import alike, since a plan is worth something only if its
  // numbers come true.
  const counts = {
    sitesImported: 2,
    releasesImported: 2,
    trackedTargetsImported: 2,
    historyRowsImported: 2,
    blobsStored: 1,
    dfsLedgerRowsImported: 4,
    dfsKeywordMetricsImported: 1,
  };
  const plan = await world.call('import.legacy', { seoRoot: sample, googleConfigPath });
  expect(plan).toMatchObject({
    dryRun: true,
    ...counts,
    googlePropertiesAvailable: ['sc-domain:tidewell.example'],
    newSites: [
      { slug: 'tidewell', group: 'local_client', groupFrom: 'guessed' },
      { slug: 'rosterwren', group: 'own_app', groupFrom: 'guessed' },
    ],
    existingSites: [
      {
        slug: 'bell',
        matchedBy: 'domain',
        overwrite: false,
        fields: [
          { field: 'name', current: 'Bellwren Early Learning', incoming: 'Bellwren' },
          { field: 'client_group', incoming: 'own_agency' },
        ],
      },
    ],
  });
  expect(plan.warnings).toEqual([
    expect.stringContaining('Without an address was left out'),
    '1 line of sites/tidewell/releases.csv could not be read and was left out.',
  ]);
  // The plan has written nothing: there is still just the site made above, and no spending.
  expect([listSites(workspace), listSpendLedger(dfs)]).toMatchObject([[{ slug: 'bell' }], []]);

  const request = { seoRoot: sample, googleConfigPath, dryRun: false };
  // Chosen by short name, this replaces the guessed group, which was `own_app` in the plan.
  const siteGroups = { rosterwren: 'custom' as const };
  expect(await world.call('import.legacy', { ...request, siteGroups })).toMatchObject({
    ...counts,
    sitesLeftAlone: 1,
  });
  expect(getSiteByDomain(workspace, 'tidewell.example')).toMatchObject({
    gsc_property: 'sc-domain:tidewell.example',
    monthly_budget_micros: 5_000_000,
  });
  expect(getSiteByDomain(workspace, 'rosterwren.example')?.client_group).toBe('custom');
  // Without being named for overwriting, the existing site keeps its own name.
  expect(getSiteByDomain(workspace, 'bellwren.example')?.name).toBe('Bellwren Early Learning');
  // Four rows of spending have come in, yet none of them counts as spent on this day.
  expect(todaySpendMicros(dfs, '2026-02-03')).toBe(0);

  const none = {
    sitesImported: 0,
    dfsLedgerRowsImported: 0,
    dfsKeywordMetricsImported: 0,
    releasesImported: 0,
    historyRowsImported: 0,
  };
  // By now all three sites exist, so all are left alone, and none of the rows is added again.
  expect(await world.call('import.legacy', request)).toMatchObject({ ...none, sitesLeftAlone: 3 });
  const { existingSites } = await world.call('import.legacy', { seoRoot: sample });
  expect(existingSites?.find(({ slug }) => slug === 'tidewell')).toMatchObject({ alsoAdds: [] });
  const overwriteSiteUids = listSites(workspace).map(({ site_uid }) => site_uid);
  // Overwriting changes the details of the sites, but must not add their rows a second time.
  expect(await world.call('import.legacy', { ...request, overwriteSiteUids })).toMatchObject({
    ...none,
    sitesUpdated: 3,
  });
  // Only the fields that the plan listed as differing are replaced. The path of the repository
  // wasn't among them and stays.
  expect(getSiteByDomain(workspace, 'bellwren.example')).toMatchObject({
    name: 'Bellwren',
    client_group: 'own_agency',
    repo_path: '/code/bell',
  });
  expect(listSpendLedger(dfs)).toHaveLength(4);
  // Of three imports that were not dry runs, only the first left a run behind.
  expect(all(workspace.db, "SELECT id FROM collection_runs WHERE run_kind = 'import'")).toHaveLength(1);
  expect(all(workspace.db, 'SELECT id FROM tracked_targets')).toHaveLength(2);
});

test('an import that was cut short between the stores is completed by the next', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace, dfs } = world.service.context.stores;
  const seoRoot = temporaryFolder();
  cpSync(sample, seoRoot, { recursive: true });
  const request = { seoRoot, dryRun: false };
  // Makes the first release fail to be stored, at a point where the spending has already been
  // written. A temporary trigger belongs to this one database connection and doesn't stay in the
  // file.
  workspace.db.exec(
    `CREATE TEMP TRIGGER cut BEFORE INSERT ON site_releases BEGIN SELECT raise(ABORT, 'cut short'); END`,
  );
  await expect(world.call('import.legacy', request)).rejects.toThrow();
  // The two stores share no transaction: the sites were rolled back, while the four rows of
  // spending remained.
  expect([listSites(workspace), listSpendLedger(dfs)]).toMatchObject([[], [{}, {}, {}, {}]]);
  workspace.db.exec('DROP TRIGGER cut');
  // The next import adds the sites that were missing and recognises the spending as already there.
  expect(await world.call('import.legacy', request)).toMatchObject({
    sitesImported: 3,
    dfsLedgerRowsImported: 0,
  });
  const siteUid = getSiteByDomain(workspace, 'tidewell.example')!.site_uid;
  // These rows were stored before their site was, and still have to be found under the uid it has
  // now.
  expect(listSpendLedger(dfs, { siteUid })).toHaveLength(3);

  const sites = join(seoRoot, 'sites.json');
  // The short name is part of a path, as in `sites/tidewell/releases.csv`, and this one would lead
  // out of the folder. The site is left out as a whole.
  writeFileSync(sites, readFileSync(sites, 'utf8').replace('"tidewell"', '"../tidewell"'));
  const { warnings } = await world.call('import.legacy', { seoRoot });
  expect(warnings).toContain(
    'Tidewell Plumbing was left out: its short name, address or settings cannot be read.',
  );
});

test('what is wrong with one site is told in the plan, and keeps no other out', async () => {
  const world = await startWorld({ dueTasks: [] });
  const seoRoot = temporaryFolder();
  // The second short name differs from the first only in its capital, which is enough to count as
  // the same. The first time zone is merely written in small letters, while the last one doesn't
  // exist.
  const sites = [
    { slug: 'bell', domain: 'bell.example', timeZone: 'australia/sydney' },
    { slug: 'Bell', domain: 'other.example' },
    { slug: 'mars', domain: 'mars.example', timeZone: 'Mars/Olympus' },
  ];
  // Some editors put a byte order mark at the start of a file. `JSON.parse` doesn't accept one, so
  // the import has to take it off.
  writeFileSync(join(seoRoot, 'sites.json'), `\uFEFF${JSON.stringify(sites)}`);
  mkdirSync(join(seoRoot, 'sites/bell'), { recursive: true });
  // Of three lines one release remains: the repeated one is dropped without a warning, and 30
  // February is reported as unreadable.
  const lines = ['date,label', '2026-01-02,Launch', '2026-01-02,Launch', '2026-02-30,No such day'];
  writeFileSync(join(seoRoot, 'sites/bell/releases.csv'), lines.join('\n'));
  mkdirSync(join(seoRoot, 'sites/bell/history'));
  const history = join(seoRoot, 'sites/bell/history/all.csv');
  writeFileSync(history, 'date,clicks,impressions\n2026-01-02,1,9');
  // Truncating to more than a file holds fills it up with zero bytes, which gives 65 MiB, just
  // over the limit of 64, without writing them all here.
  truncateSync(history, 65 * 1024 * 1024);
  mkdirSync(join(seoRoot, 'dataforseo'));
  const keyword = (date: string, volume: number) => `plumber,2036,${volume},${date}`;
  // The newer line comes first, so an import that simply let the last line win would end with 10
  // instead of 90.
  const keywords = ['keyword,location,volume,date', keyword('2026-02-01', 90), keyword('2026-01-01', 10)];
  writeFileSync(join(seoRoot, 'dataforseo/keywords.csv'), keywords.join('\n'));
  const { warnings, ...plan } = await world.call('import.legacy', { seoRoot });
  expect(warnings).toEqual([
    'Bell was left out: another site has its short name.',
    '1 line of sites/bell/releases.csv could not be read and was left out.',
    'sites/bell/history/all.csv was left out: it is larger than 64 MiB.',
    'mars was left out. "Mars/Olympus" is not a time zone this computer knows.',
  ]);
  expect(plan).toMatchObject({ sitesImported: 1, releasesImported: 1, blobsStored: 0 });
  await world.call('import.legacy', { seoRoot, dryRun: false });
  // The time zone is stored in its usual spelling, not as the file had it.
  expect(listSites(world.service.context.stores.workspace)).toMatchObject([
    { domain: 'bell.example', time_zone: 'Australia/Sydney' },
  ]);
  const { byKeyword } = getKeywordMetricsForSite(world.service.context.stores.dfs, '', 2036);
  expect(byKeyword.get('plumber')).toMatchObject({ search_volume: 90 });
});
