import { getLatestResult } from '#engine/storage/control/work-order-submissions.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { listActiveWorkOrdersForSite, type WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import { provenJobs } from '../../../proof/proven-jobs.ts';
import type { Stored } from '../../../service-context.ts';
import { segmentationOf } from '../../../sites/segmentation.ts';
import {
  type FactValues,
  factsForClaims,
  isVouchedFor,
  standingFacts,
  valuesOf,
} from '../../facts-for-claims.ts';
import { factTexts } from './fact-texts.ts';

/** What claims are held against. */
export interface Grounds {
  facts: FactValues;
  /**
   * The same with what the facts file said when the order was made. Agents write that file too, so what it says since
   * backs nothing alone, but a claim that it contradicts no longer stands.
   */
  earlierFacts?: FactValues;
  /** The facts as they were when the order was made, by which its agent may still have gone. */
  factsThen?: FactValues;
  /** What stands only in the facts file, which agents write too, or was recorded by one: it proves nothing yet. */
  unconfirmed: FactValues;
  /** What the owner is asked to save for the site's other orders. */
  asked?: FactValues;
  /** What the business is called. */
  names: readonly string[];
  /** Where the business is known to work, as far as other records tell. */
  places: readonly string[];
}

/** Not "service_names", which are what its prices are for. */
const OWN_NAME = /(?<!(?:item|package|product|service|treatment)s?[\s_-]?)name/i;

/**
 * What the claims of an order's change may rest on: the facts that stood when it was made, as the facts file has them now
 * too, and those that the owner or a register has recorded or corrected since.
 */
export function groundsOf(stores: Stored['stores'], order: WorkOrderRow, site: SiteRow): Grounds {
  const { workspace } = stores;
  const { site_uid: siteUid, created_at: madeAt } = order;
  const today = standingFacts(workspace, siteUid);
  const still = new Set(today.map(({ fact_key }) => fact_key));
  const factsThen: FactValues = JSON.parse(order.facts_snapshot_json);
  const earlierFacts = {
    ...Object.fromEntries(Object.entries(factsThen).filter(([key]) => still.has(key))),
    ...valuesOf(today.filter(isVouchedFor)),
  };
  const current = { ...earlierFacts, ...factsForClaims(workspace, siteUid, OWNER_CALLER) };
  const facts = Object.fromEntries(Object.keys(earlierFacts).map((key) => [key, current[key]]));
  const { effectiveServiceAreaTerms, defaultServiceAreaTerms } = segmentationOf(workspace, site);
  return {
    facts,
    earlierFacts,
    factsThen,
    unconfirmed: valuesOf(
      today.filter(({ fact_key, value_json }) => JSON.stringify(facts[fact_key]) !== value_json),
    ),
    asked: askedForOthers(stores, order, today),
    names: [site.name, ...ownNames(earlierFacts).intersection(ownNames(facts))],
    places: [
      ...effectiveServiceAreaTerms,
      ...defaultServiceAreaTerms,
      ...listSiteLocations(workspace, siteUid).map(({ label }) => label),
      ...provenJobs(workspace, site, madeAt).map(({ locality }) => locality),
    ],
  };
}

function ownNames(facts: FactValues): Set<string> {
  return new Set(factTexts(facts).flatMap(({ factKey, text }) => (OWN_NAME.test(factKey) ? text : [])));
}

/** An order that was made ready again, or whose agent has gone, asks for nothing until its work is handed in anew. */
const WAITING = ['submitted', 'verifying', 'needs_input'];

function askedForOthers(
  stores: Stored['stores'],
  order: WorkOrderRow,
  facts: readonly VerifiedFactRow[],
): FactValues {
  // The latest has gone on from what the others ask for, and what has been saved since is newer still.
  const savedAt = new Map(facts.map(({ fact_key, verified_at }) => [fact_key, verified_at]));
  return Object.fromEntries(
    resultsOfOthers(stores, order).flatMap(({ factsToSave, claimAudit, handedInAt }) =>
      Object.entries(factsToSave ?? keysQuotedIn(claimAudit)).filter(
        ([key]) => (savedAt.get(key) ?? '') <= handedInAt,
      ),
    ),
  );
}

/** What was found in the work on a site's other orders that waits now, in the order in which that was handed in. */
export function resultsOfOthers({ control, workspace }: Stored['stores'], order: WorkOrderRow) {
  const others = listActiveWorkOrdersForSite(workspace, order.site_uid).filter(
    ({ id, status }) => id !== order.id && WAITING.includes(status),
  );
  return others
    .flatMap(({ id }) => getLatestResult(control, id) ?? [])
    .sort((one, other) => (one.handedInAt < other.handedInAt ? -1 : 1));
}

/** Earlier versions kept the keys only in what the owner reads, so every word in quotation marks may be one. */
function keysQuotedIn({ findings }: ClaimAudit): FactValues {
  const quoted = findings.flatMap(({ detail }) => detail.match(/(?<=“)\w+(?=”)/g) ?? []);
  return Object.fromEntries(quoted.map((key) => [key, null]));
}
