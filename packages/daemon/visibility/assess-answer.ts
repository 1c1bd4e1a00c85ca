import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';

export interface Answer {
  text: string;
  /** The addresses that it cites; null when nobody knows them. */
  citations: readonly string[] | null;
  /** The businesses that it names, as far as somebody has listed them. */
  named: readonly string[];
}

export interface AssessedAnswer {
  mentioned: boolean | null;
  cited: boolean | null;
  matchedEntities: string[];
  competitors: string[];
}

/** Whether an answer names a business, by its name or its domain, and cites its site. An empty answer says neither. */
export function assessAnswer(
  { name, domain }: Pick<SiteRow, 'name' | 'domain'>,
  { text, citations, named }: Answer,
): AssessedAnswer {
  const own = normalizeDomain(domain);
  const isOwn = (title: string) => hasWords(title, name);
  const competitors = named.filter((title) => !isOwn(title));
  if (text.trim() === '') return { mentioned: null, cited: null, matchedEntities: [], competitors };
  const signs = [name, own].filter((sign) => hasWords(text, sign));
  return {
    mentioned: signs.length > 0 || competitors.length < named.length,
    cited: citations?.some((address) => normalizeDomain(address) === own) ?? null,
    matchedEntities: signs,
    competitors,
  };
}

/** Whole words in their order, however they are set: "O'Brien & Sons Pty Ltd" is found in "O’Brien and Sons". */
function hasWords(text: string, sought: string): boolean {
  const words = plainWords(sought);
  return words !== '' && ` ${plainWords(text)} `.includes(` ${words} `);
}

function plainWords(text: string): string {
  return text
    .toLowerCase()
    .replace(/['’]/g, '')
    .replaceAll('&', ' and ')
    .replace(/\bpty\.? ltd\b\.?/g, ' ')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}
