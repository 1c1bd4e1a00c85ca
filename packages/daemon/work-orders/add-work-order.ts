/*
 * Turns a request for a Work Order into a stored order. Targets, comparison, playbook and locality
 * are checked first, and input that can't be used is thrown back as an AppError before anything is
 * written. What is merely doubtful comes back as warnings beside the order. The default acceptance
 * checks live here too, with the reader that brings stored checks up to today's wording.
 */
import { listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { saveWorkOrderMaker } from '#engine/storage/workspace/work-order-makers.ts';
import { createWorkOrder, type WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { pageMeant, typedAddress, typedPath } from '#shared/page-address.ts';
import { normalizePageUrl } from '#shared/page-url.ts';
import { asItReads, inOneLine } from '#shared/unseen-characters.ts';
import { DEFAULT_PLAYBOOKS } from '#shared/work-orders/default-playbooks.ts';
import { actorOf, type Caller } from '../caller.ts';
import { isToCome, provenJobs } from '../proof/proven-jobs.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { required } from '../server/required.ts';
import type { Stored } from '../service-context.ts';
import { requirePage } from '../sites/require-page.ts';
import { requireSite } from '../sites/require-site.ts';
import { suburbName } from '../sites/typed-place.ts';
import { factsForClaims } from './facts-for-claims.ts';
import { scopeJson } from './order-acts.ts';
import { requirePlaybook } from './playbooks.ts';
import { targetAddress, targetFreezes } from './targets.ts';

type Input = DaemonInput<'workOrders.create'>;

/**
 * A page that had no canonical address isn't asked for one; only a new page has to have a main
 * heading whatever was there before.
 */
const KEEPS =
  'Every target page keeps the main heading, canonical address and structured data that it had. A new one has a main heading.';
/** What earlier versions asked for in its place, also of pages that never had it. */
const ONCE_ASKED = 'Every target page has one main heading, a canonical address and valid structured data.';

/** What an order asks for when nobody said what it takes for its pages to be right. */
export function usualChecks(kind: Input['kind']): string[] {
  return [
    kind === 'consolidation_redirect'
      ? 'Every target page answers with HTTP 200, or leads to the page that took its place.'
      : 'Every target page answers with HTTP 200 at its own address.',
    KEEPS,
    'Every business fact on the pages matches a verified fact.',
  ];
}

/**
 * Swaps the sentence in the raw JSON before parsing. That works because neither sentence holds a
 * quote or a backslash, so both read the same in JSON as here. Checks without that exact sentence
 * come out as they were stored.
 */
export function acceptanceChecks({ acceptance_checks_json: checks }: WorkOrderRow): string[] {
  return JSON.parse(checks.replace(ONCE_ASKED, KEEPS));
}

/** Puts an order up for agents to take. While a release freezes one of its pages, it is held back. */
export function addWorkOrder(
  { stores }: Stored,
  input: Input,
  caller: Caller,
): DaemonOutput<'workOrders.create'> {
  const { workspace } = stores;
  const site = requireSite(workspace, input);
  // It stands in one line, also in the history of the site's repository.
  const title = required(inOneLine(input.title), 'title');
  if (input.targetUrls.some((target) => inOneLine(target) === '')) {
    throw new AppError('invalid_input', 'A target address is empty.', { field: 'targetUrls' });
  }
  // Settled before the steps below, which all compare, warn about or store the written form.
  const targetUrls = writtenTargets(site, input.targetUrls);
  const { kind } = input;
  const investigation = input.investigation && {
    ...input.investigation,
    path: pageMeant(site, input.investigation.path) ?? input.investigation.path,
  };
  if (investigation) assertAbout(investigation.path, targetUrls, site);
  // With `||` instead of `??`, a slug of mere blanks falls back to the default of the kind as
  // well.
  const playbookSlug = input.playbookSlug?.trim() || DEFAULT_PLAYBOOKS[kind];
  requirePlaybook(playbookSlug);
  const warnings = [
    ...strangeTargets(site, targetUrls),
    ...checkLocality(workspace, site, kind, input.locality),
  ];
  // An override skips the look at the freezes, so `heldByFreeze` is then false and the order is
  // ready even if a release freezes one of its pages.
  const heldByFreeze = !input.forceOverrideFreeze && targetFreezes(workspace, site)(targetUrls);
  const order = {
    siteUid: site.site_uid,
    kind,
    title,
    playbookSlug,
    targetUrls,
    redirectRules: input.redirectRules?.map((rule) => ({
      ...rule,
      from: inOneLine(rule.from),
      to: inOneLine(rule.to),
    })),
    briefMd: briefWith(input),
    factsSnapshot: factsForClaims(workspace, site.site_uid, caller),
    acceptanceChecks: input.acceptanceChecks?.map(asItReads) ?? usualChecks(kind),
    priorityScore: input.priorityScore,
    status: heldByFreeze ? 'held_freeze' : 'ready',
    scopeJson: scopeJson(input.scope),
    investigation,
  } as const;
  // The facts are gathered from the workspace, not typed by the caller, so they don't count
  // towards the permitted length.
  const { factsSnapshot: _, ...written } = order;
  assertShortEnough(written, 'The Work Order');
  const workOrder = joinWrites(workspace.db, () => {
    const created = createWorkOrder(workspace, order);
    saveWorkOrderMaker(workspace, created, actorOf(caller));
    return created;
  });
  return { workOrder, warnings, heldByFreeze };
}

/** Each page once. An address that names it by itself stays as written, since a program finds the order by it. */
function writtenTargets(site: SiteRow, typed: readonly string[]): string[] {
  const targets = new Map<string, string>();
  for (const each of typed) {
    const page = requirePage(site, each, 'targetUrls');
    const address = typedAddress(inOneLine(each));
    // `URL.parse` gives null for what is no full address, so such text can't equal the page and
    // the resolved page is stored in its place.
    const isByItself = (typedPath(site, address) ?? URL.parse(address)?.href) === page;
    targets.getOrInsert(page, isByItself ? address : page);
  }
  return [...targets.values()];
}

/** The comparison that an order came from belongs to its page. */
function assertAbout(path: string, targets: string[], site: SiteRow): void {
  // Compares paths alone, both normalized the same way. A target without an address on the site
  // can't match.
  const isPage = (target: string) => {
    const address = targetAddress(site, target);
    return address !== null && normalizePageUrl(new URL(address).pathname) === normalizePageUrl(path);
  };
  if (targets.some(isPage)) return;
  throw new AppError(
    'invalid_input',
    'The comparison is of another page than those that the Work Order is for.',
    { field: 'investigation' },
    'Keep the compared page as the target, or leave the comparison out.',
  );
}

function strangeTargets(site: SiteRow, targets: string[]): string[] {
  return targets
    .filter((target) => targetAddress(site, target) === null)
    .map((target) => `${target} is no page of ${site.domain}, so no freeze covers it.`);
}

/** A page for a place where the business has never worked would be the same page with another name in it. */
function checkLocality(
  workspace: WorkspaceStore,
  site: SiteRow,
  kind: Input['kind'],
  locality = '',
): string[] {
  const place = locality.trim();
  const isForPlace = kind === 'local_suburb';
  if (place === '') {
    if (!isForPlace) return [];
    throw new AppError('invalid_input', 'A suburb page needs its suburb.', { field: 'locality' }, ASK_PLACE);
  }
  // East St Kilda is St Kilda East.
  const wordsOf = (suburb: string) => suburbName(suburb).split(' ').sort().join(' ');
  const sought = wordsOf(place);
  const isThere = ({ locality: known }: { locality: string }) => wordsOf(known) === sought;
  if (provenJobs(workspace, site).some(isThere)) return [];
  // Looked up only when no proven job fits, to tell a place without any record from one whose
  // record doesn't count yet. A job with a date still to come is passed over, so it gets the plain
  // message.
  const ofAgents = listLocalProofItems(workspace, site.site_uid).some(
    (job) => isThere(job) && !isToCome(site, job.job_date),
  );
  const why = ofAgents ? ': only an agent has recorded a job there' : '';
  const message = `There is no proof yet that ${site.name} has worked in ${place}${why}.`;
  // Other kinds of order go ahead with a warning; a suburb page is stopped.
  if (!isForPlace) return [message];
  throw new AppError(
    'invalid_input',
    message,
    { field: 'locality', reason: 'no_local_proof' },
    ofAgents
      ? "The job counts once it is added under Facts, proof and decisions in the site's settings, too."
      : `Add a job done in ${place} under Facts, proof and decisions in the site's settings first.`,
  );
}

const ASK_PLACE = 'Fill in the target locality.';

/**
 * Joins the brief and the place with a blank line and leaves out whichever is empty. "Write it"
 * with " Perth " gives "Write it", a blank line, then "Target locality: Perth"; without either,
 * the result is an empty string.
 */
function briefWith({ briefMd = '', locality = '' }: Input): string {
  const place = locality.trim() && `Target locality: ${locality.trim()}`;
  return [asItReads(briefMd).trim(), place].filter((text) => text !== '').join('\n\n');
}
