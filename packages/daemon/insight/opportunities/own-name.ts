import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { areaParts } from '#gsc-segments/area-parts.ts';
import { nameFinder, wordsOfName } from '#gsc-segments/business-names.ts';
import { wordsOf } from '#gsc-segments/phrases.ts';
import { PLACE_NAMES } from '#gsc-segments/place-names.ts';
import { WIDE_PLACES } from '#gsc-segments/states.ts';
import { FILLERS, TRADE_WORDS } from '#gsc-segments/trade-searches.ts';
import { segmentationOf } from '../../sites/segmentation.ts';

/** What stands before the end of a domain for many, as in "com.au". */
const SHARED_LABELS = new Set('com net org co id asn edu gov www'.split(' '));
/** How the words of a trade go on: "plumb" as in plumber and plumbing, and not as in a name like Denton. */
const ENDINGS = ` e er or ing y ry al ic ist ian ion ation ant ancy ancer ancing
  smith layer laying dresser dressing therapy therapist practor practic ditioning`.split(/\s+/);
/** What people type who know no business, each in one word. */
const GENERAL = new Set([
  ...TRADE_WORDS.flatMap(formsOf),
  ...[...WIDE_PLACES, ...PLACE_NAMES].map(joined).flatMap((place) => [
    place,
    // "stkilda" is Saint Kilda too.
    place.replace(/^saint/, 'st').replace(/^mount/, 'mt'),
  ]),
  ...FILLERS,
]);

/**
 * Tells the searches for a business by its whole name or its domain, by which its owner would tell them from others. A
 * name that is just a trade and a place, as "Perth Plumbing", is what people search for who know none.
 */
export function ownNameFinder(
  { name, domain }: Pick<SiteRow, 'name' | 'domain'>,
  terms: readonly string[],
): (query: string) => boolean {
  const label = domain
    .split('.')
    .slice(0, -1)
    .findLast((part) => !SHARED_LABELS.has(part));
  const general = GENERAL.union(new Set(terms.map(joined).filter((term) => term.length > 1)));
  const isTelling = (own: string) => own.length > 2 && !isMadeOf(own, (part) => general.has(part));
  return nameFinder([name, label ?? ''].filter((own) => isTelling(joined(wordsOfName(own)))));
}

/** The places and services that a site's owner or locations name. */
export function ownTermsOf(workspace: WorkspaceStore, site: SiteRow): string[] {
  const { effectiveServiceAreaTerms, serviceTerms } = segmentationOf(workspace, site);
  return [...areaParts(effectiveServiceAreaTerms), ...(serviceTerms ?? [])];
}

/** Goes from end to end of a part, as one pattern for all would try every way in which parts can overlap. */
function isMadeOf(text: string, isPart: (part: string) => boolean): boolean {
  const ends = [0];
  for (let end = 1; end <= text.length; end++) {
    if (ends.some((start) => isPart(text.slice(start, end)))) ends.push(end);
  }
  return ends.at(-1) === text.length;
}

function formsOf(trade: string): string[] {
  const endings = trade.endsWith('*') ? ENDINGS : [''];
  return endings.flatMap((ending) => [joined(trade) + ending, `${joined(trade)}${ending}s`]);
}

function joined(text: string): string {
  return wordsOf(text).join('');
}
