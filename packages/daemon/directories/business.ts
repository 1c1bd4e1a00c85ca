import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { standingFacts } from '../work-orders/facts-for-claims.ts';
import { phoneNumbersIn } from './phone-numbers.ts';

/** What a directory should say of a business. */
export interface Business {
  /** A listing may bear any of them: the site's name, or that of one of its places. */
  names: string[];
  phones: string[];
  addresses: string[];
}

/** What is known of a business for certain: its names, and the facts that hold today. */
export function businessOf(workspace: WorkspaceStore, site: SiteRow): Business {
  const facts = standingFacts(workspace, site.site_uid);
  const valuesOf = (key: RegExp) =>
    facts.flatMap(({ fact_key, value_json }) => (key.test(fact_key) ? textsIn(JSON.parse(value_json)) : []));
  const places = listSiteLocations(workspace, site.site_uid, true);
  return {
    names: [site.name, ...places.map(({ label }) => label)],
    phones: valuesOf(/phone|mobile|(?:^|_)tel/i).flatMap(numbersIn),
    addresses: valuesOf(/^(?!.*(?:mail|web)).*address/i),
  };
}

/** Two can stand in one fact: "08 5550 0142 / 0400 111 222". */
function numbersIn(text: string): string[] {
  const numbers = phoneNumbersIn(text);
  return numbers.length > 1 ? numbers : [text];
}

function textsIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(textsIn);
  if (typeof value === 'object' && value !== null) return [Object.values(value).flatMap(textsIn).join(', ')];
  return typeof value === 'string' || typeof value === 'number' ? [String(value)] : [];
}
