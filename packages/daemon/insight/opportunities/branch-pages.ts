import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AUSTRALIAN_PLACES } from '#gsc-segments/australian-places.ts';
import { comparedPlace, isPlace } from '#shared/localities/place-names.ts';

/** States and large cities, beside which an address mostly names the suburb too. */
const WIDE_PLACES = new Set(AUSTRALIAN_PLACES.map(comparedPlace));

/**
 * Tells whether pages that are shown for one search are those of branches, each for another place. Google shows each
 * searcher the one nearby, and merged they would be found in one place only. Where all are `toBecomeOne`, two different
 * places are enough, as a branch can have several pages.
 */
export function branchPages(
  workspace: WorkspaceStore,
  site: SiteRow,
  { toBecomeOne = false } = {},
): (query: string, pages: readonly string[]) => boolean {
  const labels = listSiteLocations(workspace, site.site_uid).map(({ label }) => comparedPlace(label));
  const isChain = labels.length > 1;
  const branches = new Set(isChain ? ownWords(labels) : []);
  return (query, pages) => {
    // The home page and the list of branches name no place, and neither do suburbs that no list has.
    const places = pages.map((page) => placeIn(page, branches)).filter((place) => place !== undefined);
    const different = new Set(places).size;
    const areApart = different === places.length || (toBecomeOne && different > 1);
    // Whatever a chain is searched for, a branch isn't to give way to its home page.
    // "Physio" alone asks for what is near too. For "physio melbourne", one page could do in place of one for each suburb.
    return areApart && (isChain ? places.length > 0 : places.length > 1 && !placeIn(query, branches));
  };
}

/** What tells each branch from the others: "Glen Huntly" of "Glen Huntly clinic". */
function ownWords(labels: readonly string[]): string[] {
  const words = labels.flatMap((label) => [...new Set(label.split(' '))]);
  const isShared = (word: string) => words.indexOf(word) !== words.lastIndexOf(word);
  return labels.map((label) =>
    label
      .split(' ')
      .filter((word) => !isShared(word))
      .join(' '),
  );
}

function placeIn(page: string, branches: ReadonlySet<string>): string | undefined {
  const words = comparedPlace(URL.parse(page)?.pathname ?? page).match(/\w+/g) ?? [];
  // "North Melbourne" isn't Melbourne.
  const names = [3, 2, 1].flatMap((count) => words.map((_, at) => words.slice(at, at + count).join(' ')));
  const places = names.filter((name) => branches.has(name) || isPlace(name) || WIDE_PLACES.has(name));
  return places.find((place) => !WIDE_PLACES.has(place)) ?? places[0];
}
