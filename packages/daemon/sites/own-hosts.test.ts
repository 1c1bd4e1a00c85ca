import { expect, test } from 'vitest';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { addSiteFetch, type SiteFetchTarget } from '#engine/storage/workspace/site-fetches.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { ownAddresses, presentAddresses } from './own-hosts.ts';

const SITES = {
  fern: { url: 'https://www.fern.example/' },
  // A client by itself, though below another one's domain.
  shop: { url: 'https://shop.fern.example' },
  garden: { url: 'https://garden.example' },
  // In folders of a host that isn't theirs alone.
  patch: { domain: 'patch.example', url: 'https://garden.example/patch/' },
  nowhere: { domain: 'nowhere.example', url: '' },
  social: { domain: 'social.example', url: 'https://www.network.example/social' },
  moved: { url: 'https://moved.example' },
  branch: { url: 'https://perth.chain.example' },
};
const PROPERTIES: Partial<Record<string, string[]>> = {
  moved: [
    'sc-domain:old.example',
    // Chosen by mistake, it is another client's.
    'https://www.garden.example/',
    // On everybody's host.
    'https://builder.example/view/moved/',
    // By mistake as well, so that its pages were looked at for a while. One of them only links here.
    'sc-domain:rival.example',
    'sc-domain:led.example',
    'https://moved.example/',
  ],
  branch: ['sc-domain:chain.example', 'https://perth.chain.example/'],
};
/** What was fetched for the one that moved, and where that led. */
const FETCHED: [target: SiteFetchTarget, url: string, finalUrl?: string][] = [
  ['robots', 'https://www.old.example/robots.txt'],
  ['robots', 'https://moved.example/robots.txt'],
  ['robots', 'https://builder.example/robots.txt'],
  ['url', 'https://rival.example/', 'https://www.rival.example/'],
  ['url', 'https://rival.example/friends', 'https://moved.example/'],
  ['url', 'http://led.example/', 'https://www.moved.example/'],
];

test.each([
  ['https://fern.example/prices?a=b', ['fern']],
  ['HTTPS://WWW.Fern.Example:8443', ['fern']],
  ['https://book.fern.example/', ['fern']],
  ['book.fern.example', ['fern']],
  ['https://m.shop.fern.example/', ['shop']],
  ['https://notfern.example/', []],
  ['https://fern.example.net/', []],
  ['https://garden.example/patchwork', ['garden']],
  ['https://garden.example/patch?a=b', ['patch']],
  ['garden.example', ['garden', 'patch']],
  ['https://network.example/others', []],
  ['https://network.example/social/about', ['social']],
  ['https://www.old.example/prices', ['moved']],
  ['shop.old.example', ['moved']],
  ['https://notold.example/', []],
  ['https://rival.example/', []],
  ['https://led.example/prices', ['moved']],
  ['https://builder.example/view/moved/', []],
  ['https://sydney.chain.example/', []],
  ['https://perth.chain.example/', ['branch']],
  ['', []],
])('"%s" is the address of %j', (address, owners) => {
  const workspace = workspaceStore();
  const uids = Object.entries(SITES).map(([slug, site]) => siteIn(workspace, { slug, ...site }));
  const gsc = temporaryWarehouse();
  const sites = uids.map((siteUid) => getSite(workspace, siteUid)!);
  for (const { slug, site_uid: siteUid } of sites) {
    for (const property of PROPERTIES[slug] ?? []) activateSource(gsc, siteUid, property);
    for (const fetched of slug === 'moved' ? FETCHED : []) noteFetch(workspace, siteUid, ...fetched);
  }
  const found = sites.filter((site) => ownAddresses({ gsc, workspace }, site)(address));
  expect(found.map(({ slug }) => slug)).toEqual(owners);
});

test('who may only look at a site now is not sent to the domain that it left', () => {
  const workspace = workspaceStore();
  const gsc = temporaryWarehouse();
  const site = getSite(workspace, siteIn(workspace, { url: 'https://moved.example' }))!;
  activateSource(gsc, site.site_uid, 'sc-domain:old.example');
  noteFetch(workspace, site.site_uid, 'robots', 'https://old.example/robots.txt');
  const isOwn = [ownAddresses({ gsc, workspace }, site), presentAddresses(workspace, site)];
  expect(isOwn.map((test) => test('https://old.example/'))).toEqual([true, false]);
});

function noteFetch(
  workspace: WorkspaceStore,
  siteUid: string,
  target: SiteFetchTarget,
  url: string,
  finalUrl = url,
): void {
  addSiteFetch(workspace, { siteUid, target, url, finalUrl, fetchedAt: '2026-12-04T00:00:00Z' });
}
