import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { listedNames } from '#gsc-segments/brand-terms.ts';
import { namedIn, nameFinder, termIn } from '#gsc-segments/business-names.ts';
import { businessOf } from '../directories/business.ts';
import { hasPhoneNumber } from '../directories/phone-numbers.ts';

export interface Answer {
  text: string;
  /** Whether one of its sources is the site's own; null when nobody knows them. */
  cited: boolean | null;
  /** The businesses that it names, as far as somebody has listed them. */
  named: readonly string[];
}

export interface AssessedAnswer {
  mentioned: boolean | null;
  cited: boolean | null;
  matchedEntities: string[];
  competitors: string[];
}

/**
 * Whether an answer names a business, by its name, its domain or its phone number, and cites its site. An empty answer
 * says neither.
 */
export function assessAnswer(
  workspace: WorkspaceStore,
  site: SiteRow,
  { text, cited, named }: Answer,
): AssessedAnswer {
  const { name, domain } = site;
  const { phones } = businessOf(workspace, site);
  const terms = listedNames(site.brand_exclude_regex ?? '') ?? [];
  const hasName = nameFinder([name]);
  const competitors = named.filter((title) => !hasName(title) && !terms.some(termIn(title)));
  if (text.trim() === '') return { mentioned: null, cited: null, matchedEntities: [], competitors };
  const signs = [
    ...(namedIn(text)(name) || terms.some(termIn(text)) ? [name] : []),
    ...(hasHost(text, domain) ? [domain] : []),
    ...phones.filter((phone) => hasPhoneNumber(text, phone)),
  ];
  return {
    mentioned: signs.length > 0 || competitors.length < named.length,
    cited,
    matchedEntities: signs,
    competitors,
  };
}

/** As it is written: "paws and claws, vet the groomer" doesn't have "pawsandclaws.vet". */
function hasHost(text: string, host: string): boolean {
  return new RegExp(`(?<![\\w-])${RegExp.escape(host)}(?![\\w-]|\\.\\w)`, 'i').test(text);
}
