import { getMetricSeries, upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { GbpSyncResult } from '#shared/daemon-registry/outputs/local-sources.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GOOGLE_SCOPES } from '#shared/google-client.ts';
import { connectedAccount } from '../auth/connected-account.ts';
import { Slots } from '../jobs/slots.ts';
import type { ServiceContext } from '../service-context.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { ownAddresses } from '../sites/own-hosts.ts';
import { requireSite } from '../sites/require-site.ts';
import {
  askDailyFigures,
  askSearchTerms,
  type DailyFigure,
  type DailyMetric,
  listProfileLocations,
  type SearchTerm,
} from '../sources/google/business-profile.ts';
import { type GoogleProblem, googleError, googleProblem } from '../sources/google/google-problems.ts';
import { KEYWORD_IMPRESSIONS, METRIC_KEYS } from './profile-metrics.ts';

const SOURCE = 'gbp_api';
const FIGURES: Partial<Record<DailyMetric, string>> = {
  CALL_CLICKS: METRIC_KEYS.calls,
  BUSINESS_DIRECTION_REQUESTS: METRIC_KEYS.directions,
  WEBSITE_CLICKS: METRIC_KEYS.websiteClicks,
};
/** Google keeps the figures of so many days. */
const MOST_DAYS = 540;
/** By then Google has counted a day, however late it is. */
const COUNTED_AFTER_DAYS = 28;

/** What only the owner can set right, so that there is nothing to fetch until then. */
const IN_THE_WAY: readonly (GoogleProblem | null)[] = [
  'not_connected',
  'client_missing',
  'client_refused',
  'access_expired',
  'scope_missing',
  'no_access',
  'nothing_in_reach',
  'not_found',
  'api_off',
  'no_allowance',
  'project_closed',
  'blocked_by_administrator',
];

/** Stores what Google counted of a business's profiles on the latest days, or says what access is missing. */
export async function syncProfile(
  service: ServiceContext,
  { siteUid, days = 28 }: DaemonInput<'gbp.sync'>,
): Promise<GbpSyncResult> {
  const { workspace } = service.stores;
  const site = requireSite(workspace, { siteUid });
  try {
    await assertInScope(service);
    const locations = await locationsOf(service, site);
    const last = addDays(dayOfSite(site, new Date()), -1);
    // As many days as were asked for should be among them that Google has counted.
    const first = addDays(last, 1 - Math.min(days + COUNTED_AFTER_DAYS, MOST_DAYS));
    const slots = new Slots(4);
    const each = <Found>(ask: (location: string) => Promise<Found[]>) =>
      Promise.all(locations.map((location) => slots.take(() => ask(location)))).then((found) => found.flat());
    const figures = await each((location) => askDailyFigures(service, location, { first, last }));
    const countedTo = lastCountedDay(figures, last);
    const { lastDay, terms } = await latestMonth(countedTo, (month) =>
      each((location) => askSearchTerms(service, location, month)),
    );
    // Those that aren't among them any more were of a profile that isn't the site's now.
    const month = { source: SOURCE, startDate: lastDay, endDate: lastDay };
    const before = getMetricSeries(workspace, siteUid, KEYWORD_IMPRESSIONS, month).map(
      ({ dimension_key: term }): SearchTerm => ({ term, impressions: null }),
    );
    const row = { siteUid, source: SOURCE, provenance: { locations } };
    const metricsStored = upsertMetricObservations(workspace, [
      ...countedFigures(figures, countedTo).map((figure) => ({ ...row, ...figure })),
      ...termTotals([...before, ...terms]).map(([dimensionKey, valueNum]) => ({
        ...row,
        dimensionKey,
        valueNum,
        observedDate: lastDay,
        metricKey: KEYWORD_IMPRESSIONS,
      })),
    ]);
    return { siteUid, mode: 'api', metricsStored };
  } catch (error) {
    if (!(error instanceof AppError) || !IN_THE_WAY.includes(googleProblem(error))) throw error;
    const reason = [error.message, error.next].filter(Boolean).join(' ');
    return { siteUid, mode: 'skipped', metricsStored: 0, reason };
  }
}

/** Google would say the same, but not how the sign-in comes to include it. */
async function assertInScope({ secrets }: ServiceContext): Promise<void> {
  const account = await connectedAccount(secrets);
  if (!account) throw googleError('not_connected');
  if (account.mode === 'oauth' && account.signIn.scopes.includes(GOOGLE_SCOPES.businessProfile)) return;
  throw new AppError(
    'unauthorized',
    'The Google sign-in does not include Business Profile.',
    { reason: 'google_scope_missing' },
    'Sign in again in Settings, under Sign-ins and keys, and ask for Business Profile access there.',
  );
}

/** The business's own profiles: those named with its places, or else those that name its place or its web site. */
async function locationsOf(service: ServiceContext, site: SiteRow): Promise<string[]> {
  const places = listSiteLocations(service.stores.workspace, site.site_uid, true);
  const named = places.flatMap(
    ({ gbp_resource_name: name }) => /locations\/\d+$/.exec(name ?? '')?.[0] ?? [],
  );
  if (named.length > 0) return [...new Set(named)];
  const managed = await listProfileLocations(service);
  const placeIds = places.flatMap(({ gbp_place_id: id }) => id || []);
  const ofPlaces = managed.filter(({ placeId }) => placeId !== null && placeIds.includes(placeId));
  const isOwn = ownAddresses(service.stores, site);
  const found = ofPlaces.length > 0 ? ofPlaces : managed.filter(({ websiteUri }) => isOwn(websiteUri));
  if (found.length > 0) return found.map(({ name }) => name);
  throw new AppError(
    'not_found',
    `The Google account manages no Business Profile that names ${site.domain} as its web site.`,
    { reason: 'google_nothing_in_reach' },
    'Sign in with the account that manages it, or name the site in the profile.',
  );
}

/** A day without a value had none, unless Google hasn't counted it yet: then no later day has any value either. */
function lastCountedDay(figures: readonly DailyFigure[], last: string): string {
  const withValue = figures.flatMap(({ day, value }) => (value ? day : []));
  return [addDays(last, -COUNTED_AFTER_DAYS), ...withValue].sort().at(-1)!;
}

function countedFigures(figures: readonly DailyFigure[], countedTo: string) {
  const totals = new Map<string, { observedDate: string; metricKey: string; valueNum: number }>();
  for (const { metric, day: observedDate, value } of figures) {
    const metricKey = FIGURES[metric];
    if (!metricKey || observedDate > countedTo) continue;
    const total = totals.getOrInsertComputed(`${metricKey} ${observedDate}`, () => {
      return { observedDate, metricKey, valueNum: 0 };
    });
    total.valueNum += value ?? 0;
  }
  return [...totals.values()];
}

/** The terms of the last whole month up to a day, or of the one before while Google hasn't counted it yet. */
async function latestMonth(last: string, ask: (month: string) => Promise<SearchTerm[]>) {
  let lastDay = addDays(`${addDays(last, 1).slice(0, 7)}-01`, -1);
  let terms = await ask(lastDay.slice(0, 7));
  if (terms.length === 0) {
    lastDay = addDays(`${lastDay.slice(0, 7)}-01`, -1);
    terms = await ask(lastDay.slice(0, 7));
  }
  return { lastDay, terms };
}

/** Over all profiles. Null where none of them has a number. */
function termTotals(terms: readonly SearchTerm[]): [term: string, impressions: number | null][] {
  const totals = new Map<string, number | null>();
  for (const { term, impressions } of terms) {
    const known = totals.get(normalizeKeyword(term)) ?? null;
    totals.set(normalizeKeyword(term), impressions === null ? known : (known ?? 0) + impressions);
  }
  return [...totals];
}
