/*
 * Compares the address where a site was asked and the one where it answered with its Search
 * Console property, and expects the health of its searches to call for attention only where the
 * property misses the answering address. Each row has a workspace of its own and two checks, of
 * which only the one made after the site was stored may change the state.
 */
import { expect, test } from 'vitest';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { searches } from '../health/sources.ts';

const [BARE, WWW, PLAIN] = ['https://fern.example/', 'https://www.fern.example/', 'http://fern.example/'];

test.each<[what: string, asked: string, found: string | null, property: string, isWell: boolean]>([
  ['the whole domain', BARE, WWW, 'sc-domain:fern.example', true],
  ['a site that leads from none to "www."', BARE, WWW, BARE, false],
  ['one that leads back', WWW, BARE, WWW, false],
  ['"www." against none, where both may answer', BARE, BARE, WWW, true],
  ['only the encryption added on the way', PLAIN, BARE, WWW, true],
  ['http alone, of a site that answers at https', BARE, BARE, PLAIN, false],
  ['https, of a site that was asked without', PLAIN, PLAIN, BARE, true],
  ['https, of a site that leads back to http', BARE, PLAIN, BARE, false],
  ['a folder of the site', BARE, `${BARE}home/`, `${BARE}geelong/`, true],
  ['a folder at an address that was left', BARE, WWW, `${BARE}geelong/`, false],
  ['another client', BARE, BARE, 'sc-domain:oak.example', false],
  ['a subdomain alone', BARE, BARE, 'https://shop.fern.example/', false],
  ['a site that nobody has looked at', BARE, null, PLAIN, true],
])('a property for %s', async (_what, url, finalUrl, property, isWell) => {
  const stores = await openWorkspace();
  const { workspace } = stores;
  const siteUid = siteIn(workspace, { url, gsc_property: property });
  // A minute either way keeps a check clear of the moment the site was stored.
  const look = (minutes: number) =>
    addSiteCheck(workspace, {
      siteUid,
      finalUrl,
      checkedAt: isoUtcNow(new Date(Date.now() + minutes * MINUTE_MS)),
      vantage: 'here',
      outcome: finalUrl ? 'ok' : 'timeout',
    });
  const health = () => searches({ stores }, getSite(workspace, siteUid)!);
  // It may have been at another address.
  look(-1);
  expect(health().state).toBe('unknown');
  look(1);
  expect(health()).toMatchObject(
    isWell ? { state: 'unknown' } : { state: 'attention', target: { focus: 'setting:gsc_property' } },
  );
});
