import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { nameFinder, wordsOfName } from '#gsc-segments/business-names.ts';
import { wordsOf } from '#gsc-segments/phrases.ts';
import { areaParts } from '#gsc-segments/segment-rules.ts';
import { FILLERS, TRADE_WORDS } from '#gsc-segments/trade-searches.ts';
import { WIDE_PLACES } from '#gsc-segments/wide-places.ts';
import { PLACE_NAMES } from '#shared/localities/place-names.ts';
import { segmentationOf } from '../../sites/segmentation.ts';

/** What stands before the end of a domain for many, as in "com.au". */
const SHARED_LABELS = new Set('com net org co id asn edu gov www'.split(' '));
/** Each in one word, in both spellings: "stkilda" is Saint Kilda. */
const PLACES = [...WIDE_PLACES, ...PLACE_NAMES].map((name) =>
  joined(name)
    .replace(/^saint/, 's(?:ain)?t')
    .replace(/^mount/, 'm(?:oun)?t'),
);
/** How the words of a trade go on: "plumb" as in plumber and plumbing, and not as in a name like Denton. */
const ENDINGS =
  '(?:e?s|ers?|ors?|ing|r?y|e|al|ics?|ists?|istry|ians?|ions?|ations?|ants?|ancy|anc(?:ing|ers?)|therap(?:y|ists?)|practors?|ditioning|smiths?|lay(?:ing|ers?)|dress(?:ing|ers?)|ment|yers?)?';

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
  const general = [
    ...TRADE_WORDS.map((word) => joined(word) + (word.endsWith('*') ? ENDINGS : '')),
    ...PLACES,
    ...[...FILLERS, ...terms].map(joined).filter((word) => word.length > 1),
  ];
  const isGeneral = new RegExp(`^(?:${general.join('|')})$`);
  const isTelling = (own: string) => own.length > 2 && !isMadeOf(own, (part) => isGeneral.test(part));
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

function joined(text: string): string {
  return wordsOf(text).join('');
}
