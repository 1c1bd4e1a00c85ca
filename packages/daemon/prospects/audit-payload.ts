import { searchesFor } from '#gsc-segments/trade-searches.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { inOneLine } from '#shared/unseen-characters.ts';
import { validateGridArea } from '#shared/validate-grid-area.ts';
import { homePage, hostIn } from '../sites/site-address.ts';
import { placeCode, readPlace } from '../sites/typed-place.ts';

export type AuditPayload = Extract<PaidRunPayload, { kind: 'prospect_audit' }>;
type Asked = DaemonInput<'prospect.audit'>;

const LONGEST_NAME = 140;
const LONGEST_WORDS = 120;
const LONGEST_QUERY = 200;
const MOST_QUERIES = 20;
/** Where businesses have a page among everybody else's, under one domain. */
const SHARED: Readonly<Record<string, readonly string[]>> = {
  Facebook: ['facebook.com', 'fb.com', 'fb.me', 'm.me'],
  Instagram: ['instagram.com', 'instagr.am'],
  LinkedIn: ['linkedin.com', 'lnkd.in'],
  'Google Sites': ['sites.google.com'],
  Linktree: ['linktr.ee', 'linktree.com'],
};

/** Exactly what an audit looks at, worked out from the request alone. A free look asks the paid provider nothing. */
export function auditPayload(asked: Asked): AuditPayload {
  const url = homePage(asked.url);
  const domain = hostIn(url);
  refuseShared(domain);
  const trade = text(asked.trade, 'trade', LONGEST_WORDS);
  const locality = text(asked.locality, 'locality', LONGEST_WORDS);
  const about = {
    kind: 'prospect_audit',
    url,
    domain,
    mode: asked.mode ?? 'queued',
    gridSize: asked.gridSize ?? 5,
    businessName: text(asked.businessName, 'businessName', LONGEST_NAME),
    trade,
    locality,
  } as const;
  if (asked.freeOnly) {
    return { ...about, queries: [], centerLat: null, centerLng: null, radiusKm: null, locationCode: null };
  }
  const place = readPlace(locality ?? '');
  return {
    ...about,
    queries: givenQueries(asked) ?? usualQueries(trade, place.suburb),
    ...gridArea(asked),
    locationCode: asked.locationCode || placeCode(place),
  };
}

/** Whether the paid provider is asked anything at all. */
export function isPaidAudit({ queries, centerLat }: AuditPayload): boolean {
  return queries.length > 0 || centerLat !== null;
}

/** The results of all who have a page there would count as the business's own. */
function refuseShared(domain: string): void {
  const isThere = (host: string) => `.${domain}`.endsWith(`.${host}`);
  const place = Object.keys(SHARED).find((name) => SHARED[name]!.some(isThere));
  if (!place) return;
  throw new AppError(
    'invalid_input',
    `An audit needs the business's own web site, and can't tell its page on ${place} from everybody else's there.`,
    { field: 'url' },
    'Type the address of its own site. Without one, there is nothing to audit.',
  );
}

function givenQueries({ queries }: Asked): string[] | null {
  const texts = (queries ?? []).flatMap((query) => text(query, 'queries', LONGEST_QUERY) ?? []);
  // Searches that differ only in capitals have the same results, and each would be paid for.
  const given = [...new Map(texts.map((query) => [normalizeKeyword(query), query])).values()];
  if (given.length > MOST_QUERIES) {
    throw new AppError('invalid_input', `One audit checks at most ${MOST_QUERIES} searches.`, {
      field: 'queries',
    });
  }
  return given.length > 0 ? given : null;
}

function usualQueries(trade: string | null, suburb: string): string[] {
  if (trade) return searchesFor(trade, suburb);
  throw new AppError(
    'invalid_input',
    'Without a trade nobody knows what its customers search for.',
    { field: 'trade' },
    'Name the trade or main service, or the searches to check.',
  );
}

function gridArea({ centerLat, centerLng, radiusKm = 10 }: Asked) {
  if (centerLat === undefined && centerLng === undefined) {
    return { centerLat: null, centerLng: null, radiusKm: null };
  }
  if (centerLat === undefined || centerLng === undefined) {
    const field = centerLat === undefined ? 'centerLat' : 'centerLng';
    throw new AppError('invalid_input', 'A Maps grid needs both coordinates of its centre, or neither.', {
      field,
    });
  }
  const problem = validateGridArea(centerLat, centerLng, radiusKm);
  if (problem) throw new AppError('invalid_input', problem.text, { field: problem.field });
  return { centerLat, centerLng, radiusKm };
}

/** Null for one that was left out or is blank. */
function text(typed: string | undefined, field: string, longest: number): string | null {
  const words = inOneLine(typed ?? '');
  if (words.length > longest) {
    throw new AppError('invalid_input', `This text has at most ${longest} characters.`, { field });
  }
  return words || null;
}
