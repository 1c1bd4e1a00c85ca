import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { ownAddresses } from './own-hosts.ts';

const SITES = {
  fern: { url: 'https://www.fern.example/' },
  // A client by itself, though below another one's domain.
  shop: { url: 'https://shop.fern.example' },
  garden: { url: 'https://garden.example' },
  // In folders of a host that isn't theirs alone.
  patch: { domain: 'patch.example', url: 'https://garden.example/patch/' },
  nowhere: { domain: 'nowhere.example', url: '' },
  social: { domain: 'social.example', url: 'https://www.network.example/social' },
};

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
  ['', []],
])('"%s" is the address of %j', (address, owners) => {
  const workspace = workspaceStore();
  const uids = Object.entries(SITES).map(([slug, site]) => siteIn(workspace, { slug, ...site }));
  const sites = uids.map((siteUid) => getSite(workspace, siteUid)!);
  const found = sites.filter((site) => ownAddresses(workspace, site)(address));
  expect(found.map(({ slug }) => slug)).toEqual(owners);
});
