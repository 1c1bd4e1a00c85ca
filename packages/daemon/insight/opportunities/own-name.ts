import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AUSTRALIAN_PLACES } from '#gsc-segments/australian-places.ts';
import { wordsOf } from '#gsc-segments/phrases.ts';
import { FILLERS, TRADE_WORDS } from '#gsc-segments/trade-searches.ts';
import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import codes from '#shared/localities/place-codes.json' with { type: 'json' };
import { segmentationOf } from '../../sites/segmentation.ts';

/** What companies are, which nobody searches for. */
const LEGAL_WORDS = new Set(['pty', 'ltd', 'limited', 'inc']);
/** What stands before the end of a domain for many, as in "com.au". */
const SHARED_LABELS = new Set('com net org co id asn edu gov www'.split(' '));
const PLACES = [
  ...AUSTRALIAN_PLACES,
  ...Object.values(codes.cities).flatMap((towns) => Object.keys(towns)),
  // The table counts some suburbs as one: "Tapping - Ashby - Sinagra".
  ...AU_LOCALITIES.map(({ name }) => name.split(/ - | \(/, 1)[0]!),
];
/** How the words of a trade go on: "plumb" as in plumber and plumbing, and not as in a name like Denton. */
const ENDINGS =
  '(?:e?s|ers?|ors?|ing|y|e|al|ics?|ists?|istry|ians?|ions?|ations?|ants?|ancy|anc(?:ing|ers?)|therap(?:y|ists?)|practors?|ditioning|smiths?|lay(?:ing|ers?)|dress(?:ing|ers?)|ment|yers?)?';

/**
 * Tells the searches for a business by its whole name or its domain, by which its owner would tell them from others. A
 * name that is just a trade and a place, as "Perth Plumbing", is what people search for who know none.
 */
export function ownNameFinder(
  { name, domain }: Pick<SiteRow, 'name' | 'domain'>,
  terms: readonly string[],
): (query: string) => boolean {
  const names = ownNames(name, domain, terms);
  return (query) => names.some((own) => isNamed(query, own));
}

/** The names that tell a business from others, each as one word. `terms` are the places and services of its own. */
export function ownNames(name: string, domain: string, terms: readonly string[]): string[] {
  const label = domain
    .split('.')
    .slice(0, -1)
    .findLast((part) => !SHARED_LABELS.has(part));
  const words = wordsOf(name.replace(/[&+]/g, ' and ')).filter((word) => !LEGAL_WORDS.has(word));
  const names = [words, words.filter((word) => word !== 'and'), wordsOf(label ?? '')];
  const general = [
    ...TRADE_WORDS.map((word) => joined(word) + (word.endsWith('*') ? ENDINGS : '')),
    ...[...PLACES, ...FILLERS, ...terms].map(joined).filter((word) => word.length > 1),
  ];
  const isGeneral = new RegExp(`^(?:${general.join('|')})+$`);
  return [...new Set(names.map((each) => each.join('')))].filter(
    (own) => own.length > 2 && own.length <= 80 && !isGeneral.test(own),
  );
}

/** The places and services that a site's owner or locations name. */
export function ownTermsOf(workspace: WorkspaceStore, site: SiteRow): string[] {
  const { effectiveServiceAreaTerms, serviceTerms } = segmentationOf(workspace, site);
  return [...effectiveServiceAreaTerms, ...(serviceTerms ?? [])];
}

function joined(text: string): string {
  return wordsOf(text).join('');
}

/** Whether some words in a row make up the name, however it is divided: "Salt Pot" is also "saltpot.com.au". */
function isNamed(query: string, own: string): boolean {
  const words = wordsOf(query);
  return words.some((_, from) => {
    let text = '';
    for (let at = from; at < words.length && text.length < own.length; at += 1) text += words[at];
    return text === own;
  });
}
