import { listed } from '../../listed.ts';
import { GOOD_SECONDS, isInAnswers, type PitchedMap, type PitchFacts, top3Of } from './pitch-facts.ts';

/** Something that could be better, and what would be done about it. */
export interface PitchFinding {
  issue: string;
  /** Null where what to do would be a guess. */
  step: string | null;
}

/** From here on a business is on a later page of the list on the map. */
const FAR_DOWN = 10;
/** There may be a large one, of which only its size tells people that it is. */
export const NO_MAIN_HEADING = 'No heading on the page is marked as the main one for search engines.';

/** Each follows from what was seen by a rule, and what matters most comes first. */
export function pitchFindings(facts: PitchFacts): PitchFinding[] {
  const { page, mayGoogleRead, phone, map } = facts;
  const found: (PitchFinding | null)[] = [
    mayGoogleRead === false
      ? { issue: 'Google is told not to read the home page.', step: 'Let Google read your home page.' }
      : null,
    page?.isUnlisted
      ? {
          issue: 'The home page asks search engines not to list it.',
          step: 'Let Google list your home page.',
        }
      : null,
    page && page.httpStatus >= 400
      ? {
          issue: `The home page answers with an error (HTTP ${page.httpStatus}).`,
          step: 'A home page that opens without an error.',
        }
      : null,
    page?.isSecure === false
      ? {
          issue: 'The site has no secure connection, so browsers warn of it.',
          step: 'A secure connection, so that browsers stop warning of your site.',
        }
      : null,
    titleFinding(facts),
    page?.h1 === null ? { issue: NO_MAIN_HEADING, step: 'A heading marked as the main one.' } : null,
    phone && phone.seconds > GOOD_SECONDS
      ? {
          issue: `The main part of the home page takes ${phone.seconds} seconds to show on a phone.`,
          step: `A home page that shows within ${GOOD_SECONDS} seconds on a phone.`,
        }
      : null,
    map && mapFinding(map),
    isInAnswers(facts) === false ? { issue: 'Google’s AI answers lead to other sites.', step: null } : null,
  ];
  return found.filter((finding) => finding !== null);
}

function titleFinding({ page, trade, suburb }: PitchFacts): PitchFinding | null {
  if (!page || page.title === undefined || page.httpStatus >= 400) return null;
  const lacking = [page.saysTrade ? null : trade, page.saysPlace ? null : suburb].filter(Boolean);
  if (page.title !== null && lacking.length === 0) return null;
  return {
    issue:
      page.title === null
        ? 'The home page has no title.'
        : `The title of the home page doesn’t say ${lacking.join(' or ')}.`,
    step:
      lacking.length > 0
        ? `A home page title that says ${lacking.map((words) => `“${words}”`).join(' and ')}.`
        : 'A title for your home page.',
  };
}

function mapFinding(map: PitchedMap): PitchFinding | null {
  const top3 = top3Of(map);
  const far = farSuburbs(map);
  if (far.length === 0) return null;
  return {
    issue: `Google Maps lists the business among the first three at ${top3} of ${map.ranks.length} places.`,
    step: far.length === 1 ? `A page for ${far[0]}.` : `A page each for ${listed(far)}.`,
  };
}

/** The suburbs at the edges where the business is far down the list, or not in it. */
function farSuburbs({ edges, ranks, size }: PitchedMap): string[] {
  const middle = (size - 1) / 2;
  const at = (row: number, col: number) => ranks[row * size + col] ?? null;
  const ends = [
    [edges.north, at(0, middle)],
    [edges.east, at(middle, size - 1)],
    [edges.south, at(size - 1, middle)],
    [edges.west, at(middle, 0)],
  ] as const;
  const far = ends.flatMap(([suburb, rank]) => (suburb && (rank === null || rank >= FAR_DOWN) ? suburb : []));
  return [...new Set(far)];
}
