import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { namesIn } from '#gsc-segments/places.ts';
import { areaParts } from '#gsc-segments/segment-rules.ts';
import { WIDE_PLACES } from '#gsc-segments/wide-places.ts';
import { comparedPlace, isPlace } from '#shared/localities/place-names.ts';
import { segmentationOf } from '../../sites/segmentation.ts';

const WIDE = new Set(WIDE_PLACES);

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
  const typed = areaParts(segmentationOf(workspace, site).effectiveServiceAreaTerms);
  const known = branches.union(new Set(typed.map(comparedPlace)));
  return (query, pages) => {
    // The home page and the list of branches name no place, and neither do suburbs that no list has.
    const places = pages.map((page) => placeIn(page, known)).filter((place) => place !== undefined);
    const different = new Set(places).size;
    const areApart = different === places.length || (toBecomeOne && different > 1);
    // Whatever a chain is searched for, a branch isn't to give way to its home page.
    // "Physio" alone asks for what is near too. For "physio melbourne", one page could do in place of one for each suburb.
    return areApart && (isChain ? places.length > 0 : places.length > 1 && !placeIn(query, known));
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

/** The smallest place that a page's address names: beside the suburb, many name the city or the state. */
function placeIn(page: string, known: ReadonlySet<string>): string | undefined {
  const words = comparedPlace(URL.parse(page)?.pathname ?? page).match(/\w+/g) ?? [];
  const names = [3, 2, 1]
    .flatMap((count) => words.map((_, at) => words.slice(at, at + count).join(' ')))
    .filter((name) => known.has(name) || isPlace(name) || WIDE.has(name));
  // "North Melbourne" isn't Melbourne.
  const whole = names.filter(
    (name) => !names.some((longer) => longer !== name && ` ${longer} `.includes(` ${name} `)),
  );
  return whole.toSorted((a, b) => kmOf(a) - kmOf(b))[0];
}

function kmOf(name: string): number {
  const [found] = namesIn(name.split(' '));
  if (found?.state) return Infinity;
  // Few places that the table lacks are large.
  return found?.words.join(' ') === name ? Math.min(...found.places.map(({ km }) => km)) : 0;
}
