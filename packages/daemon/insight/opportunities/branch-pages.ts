import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AUSTRALIAN_PLACES } from '#gsc-segments/australian-places.ts';
import { wordsOf } from '#gsc-segments/phrases.ts';
import { hasLocalIntent } from '#gsc-segments/query-classifier.ts';
import { segmentationOf } from '../../sites/segmentation.ts';
import { comparedPlace, isPlace } from '../../work-orders/submission/claims/suburb-names.ts';

/** States and large cities, beside which an address mostly names the suburb too. */
const WIDE_PLACES = new Set(AUSTRALIAN_PLACES.map(comparedPlace));
const LONGEST_NAME = 3;

/**
 * Tells whether the pages that are shown for a search are those of branches, each for another place. Google shows each searcher the one
 * nearby, so they compete as little as the branches do, and merged they would be found in one place only.
 */
export function branchPages(
  workspace: WorkspaceStore,
  site: SiteRow,
): (query: string, pages: readonly string[]) => boolean {
  const labels = listSiteLocations(workspace, site.site_uid).map(({ label }) => comparedPlace(label));
  const isChain = labels.length > 1;
  const own = new Set([
    ...segmentationOf(workspace, site).effectiveServiceAreaTerms.map(comparedPlace),
    ...(isChain ? [...labels, ...labels.map((label) => ownWords(label, labels))] : []),
  ]);
  return (query, pages) => {
    const paths = pages.map((page) => URL.parse(page)?.pathname ?? page);
    // The home page and a list of all branches are for none of them, and stand above their pages.
    const places = paths
      .map((path) => ({ path, place: placeIn(path, own) }))
      .filter(({ path, place }) => place !== null || !paths.some((other) => isAbove(path, other)))
      .map(({ place }) => place);
    // A single page besides has none to compete with. It can be a branch's too, in a suburb that isn't known.
    const areApart = new Set(places).size === places.length;
    const branches = places.filter((place) => place !== null).length;
    // Branches are to be found whatever is asked for. Of any other business, a page for a suburb beside the home page is a
    // second one for the same.
    return areApart && (isChain ? branches > 0 : branches > 1 && hasLocalIntent(wordsOf(query)));
  };
}

/** What tells a branch from the others: "Glen Huntly" of "Glen Huntly clinic". */
function ownWords(label: string, labels: readonly string[]): string {
  const isShared = (word: string) => labels.filter((each) => each.split(' ').includes(word)).length > 1;
  return label
    .split(' ')
    .filter((word) => !isShared(word))
    .join(' ');
}

function isAbove(path: string, other: string): boolean {
  return other !== path && other.startsWith(path.replace(/\/?$/, '/'));
}

/** The place that a page's address names. */
function placeIn(path: string, own: ReadonlySet<string>): string | null {
  const words = comparedPlace(path).split(' ').filter(Boolean);
  const names = Array.from({ length: LONGEST_NAME }, (_, shorter) =>
    words.map((_word, at) => words.slice(at, at + LONGEST_NAME - shorter).join(' ')),
  ).flat();
  return (
    names.find((name) => own.has(name) || (isPlace(name) && !WIDE_PLACES.has(name))) ??
    names.find((name) => WIDE_PLACES.has(name)) ??
    null
  );
}
