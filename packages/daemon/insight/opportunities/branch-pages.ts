import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { areaParts } from '#gsc-segments/area-parts.ts';
import { phraseFinder, wordsInFull } from '#gsc-segments/phrases.ts';
import { PLACE_NAMES } from '#gsc-segments/place-names.ts';
import { PLACES } from '#gsc-segments/places.ts';
import { STATES, WIDE_PLACES } from '#gsc-segments/states.ts';
import { segmentationOf } from '../../sites/segmentation.ts';

/**
 * Tells whether pages that are shown for one search are those of branches, each for another place. Google shows each
 * searcher the one nearby, and merged they would be found in one place only. Where all are `toBecomeOne`, two different
 * places are enough, as a branch can have several pages.
 */
export function branchPages(
  workspace: WorkspaceStore,
  site: SiteRow,
): (query: string, pages: readonly string[], toBecomeOne?: boolean) => boolean {
  const labels = listSiteLocations(workspace, site.site_uid).map(({ label }) => wordsInFull(label));
  const isChain = labels.length > 1;
  const branches = isChain ? ownWords(labels) : [];
  const typed = areaParts(segmentationOf(workspace, site).effectiveServiceAreaTerms).map(wordsInFull);
  const findPlaces = phraseFinder(new Set([...branches, ...typed, ...WIDE_PLACES, ...PLACE_NAMES]));
  // Beside the suburb, many pages name the city or the state.
  const smallestIn = (text: string) =>
    findPlaces(wordsInFull(text).split(' ')).toSorted((a, b) => sizeOf(a) - sizeOf(b))[0];
  return (query, pages, toBecomeOne = false) => {
    // The home page and the list of branches name no place, and neither do suburbs that no list has.
    const places = pages.flatMap((page) => smallestIn(URL.parse(page)?.pathname ?? page) ?? []);
    const different = new Set(places).size;
    if (different < places.length && !(toBecomeOne && different > 1)) return false;
    // Whatever a chain is searched for, a branch isn't to give way to its home page.
    if (isChain) return places.length > 0;
    // "Physio" alone asks for what is near too. For "physio melbourne", one page could do in place of one for each suburb.
    return places.length > 1 && !smallestIn(query);
  };
}

/** What tells each branch from the others: "Glen Huntly" of "Glen Huntly clinic". */
function ownWords(labels: readonly string[]): string[] {
  const words = labels.map((label) => new Set(label.split(' ')));
  const isOwn = (word: string) => words.filter((each) => each.has(word)).length === 1;
  return words.map((each) => [...each].filter(isOwn).join(' '));
}

/** In kilometres. Few places that the table lacks are large. */
function sizeOf(name: string): number {
  if (STATES.has(name)) return Infinity;
  return Math.min(...(PLACES.get(name) ?? [{ km: 0 }]).map(({ km }) => km));
}
