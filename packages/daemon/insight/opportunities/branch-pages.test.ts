/*
 * Runs `branchPages` over made-up workspaces and compares its verdict with the one expected. A
 * table of cases gives the query, the paths shown for it and the labels of the site's locations,
 * and asks both with and without `toBecomeOne`. A second test feeds places in through the service
 * area that the owner typed, with no locations at all.
 */
import { expect, test } from 'vitest';
import { upsertSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { branchPages } from './branch-pages.ts';

/**
 * The word "clinic" stands in all three labels, so it tells no branch from another and drops out
 * of their own words. More than one label is also what makes the site a chain.
 */
const CHAIN = ['Fitzroy clinic', 'Glen Huntly clinic', 'Mt Waverley clinic'];

test.each<[isSo: boolean | 'if they become one', query: string, paths: string[], locations?: string[]]>([
  [true, 'physio near me', ['/physio-fitzroy-vic/', '/physio-carlton-vic/']],
  [true, 'physio near me', ['/melbourne/', '/melbourne/carlton/', '/geelong/']],
  [true, 'nearest physio', ['/north-melbourne/', '/melbourne/', '/st-kilda/', '/mt-waverley/']],
  // No list of suburbs has all.
  [true, 'physio near me', ['/', '/clinics/', '/clinics/kew/', '/clinics/carlton/', '/clinics/balaclava/']],
  // Google takes a trade alone for a search nearby too.
  [true, 'physio', ['/', '/fitzroy/', '/carlton/']],
  [true, 'physio near me', ['/', '/glen-huntly/'], CHAIN],
  [true, 'physio melbourne', ['/glen-huntly/', '/mount-waverley/'], CHAIN],
  // Merged, these would take the branch's page with them.
  [true, 'physio', ['/fitzroy/', '/sports-physio/', '/physio/'], CHAIN],
  // Of a branch's own two pages one could do, but not one for another branch as well.
  ['if they become one', 'physio fitzroy', ['/fitzroy/', '/fitzroy/sports-physio/', '/carlton/'], CHAIN],
  ['if they become one', 'physio', ['/', '/fitzroy/', '/fitzroy/sports-physio/', '/carlton/']],
  [false, 'physio fitzroy', ['/', '/fitzroy/', '/fitzroy/sports-physio/'], CHAIN],
  [true, 'dentist', ['/dentist-chermside/', '/dentist-logan-qld/']],
  [true, 'dentist', ['/northern-beaches/', '/inner-west/']],
  [true, 'dentist', ['/dentist-sydney-bondi/', '/sydney/dentist-manly/']],
  [false, 'physio near me', ['/', '/physio-fitzroy/']],
  [false, 'physio near me', ['/', '/physio-fitzroy/'], ['Fitzroy']],
  [false, 'physio near me', ['/fitzroy/', '/sports-physio-fitzroy-vic/'], CHAIN],
  [false, 'physio near me', ['/', '/physio/'], CHAIN],
  [false, 'physio melbourne', ['/fitzroy/', '/carlton/']],
])('%s: what “%s” shows are pages of branches, %j', (isSo, query, paths, locations = []) => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { slug: 'acme' });
  for (const label of locations) upsertSiteLocation(workspace, { siteUid, label });
  const site = getSite(workspace, siteUid)!;
  const pages = paths.map((path) => `https://acme.example${path}`);
  // Without `toBecomeOne` a repeated place is enough for a no, so the middle verdict counts as
  // false here.
  expect(branchPages(workspace, site)(query, pages)).toBe(isSo === true);
  // Fitzroy, Fitzroy and Carlton are three places of which two differ: a no above, a yes here.
  expect(branchPages(workspace, site)(query, pages, true)).toBe(isSo !== false);
});

test('places that the owner typed are those of branches, also where no table has them or they are everyday words', () => {
  const workspace = workspaceStore();
  const pages = ['https://acme.example/dentist-bright/', 'https://acme.example/dentist-porepunkah/'];
  // No location is stored, so the site is no chain, and two different places are needed.
  const isForBranches = (areas: string[]) => {
    const siteUid = siteIn(workspace, { gsc_segmentation: { service_area_terms: areas } });
    return branchPages(workspace, getSite(workspace, siteUid)!)('dentist', pages);
  };
  // The one term is split at the "&" into two places, one for each page.
  expect(isForBranches(['Bright & Porepunkah'])).toBe(true);
  expect(isForBranches(['Albury'])).toBe(false);
});
