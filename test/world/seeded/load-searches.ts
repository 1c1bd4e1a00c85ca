import { classifyQueries } from '#daemon/sites/classify-queries.ts';
import { searchScope } from '#daemon/sites/search-scope.ts';
import { getLatestFinalDate } from '#engine/storage/warehouse/coverage.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import type { MetricRow } from '#engine/storage/warehouse/partition-rules.ts';
import { activateSource, markBackfillComplete } from '#engine/storage/warehouse/sources.ts';
import { getSite, listSites, type SiteRow, saveRulesetInForce } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import type { Searches } from '../google/search-console.ts';
import type { Business } from './business.ts';
import { BUSINESSES, business, MOVED } from './businesses.ts';
import { searchesOn } from './searches.ts';
import { daysOf, searchProperty } from './sites-online.ts';
import type { Story } from './story.ts';

/** As far back as Google keeps figures. */
const DAYS_KEPT = 485;
/** Google finishes a day three days later. The latest one is left for the service to collect. */
const LATEST = 4;

/** The last days that some sites have, counted back from the end. */
const ENDS: Record<string, number> = {
  // Somebody took the agency's access back.
  'marlow-street-dental': 13,
  // Google's limit was used up.
  'dustrunner-mechanics': 5,
};

/** Gives every site the days that Google has finished, as collecting them would have. */
export async function collectSearches(story: Story): Promise<void> {
  for (const site of listSites(story.workspace)) await collectSite(story, site);
}

/** At first, that is the history of sixteen months. */
export async function collectSite(story: Story, { site_uid: siteUid, slug }: SiteRow): Promise<void> {
  const { stores, storeWork } = story.service.context;
  const { gsc, layout, workspace } = stores;
  // Its thread writes to the same file, and has to be through with what the site's settings asked for.
  await storeWork.write('classifyQueries', siteUid);
  const site = getSite(workspace, siteUid)!;
  const searched = BUSINESSES.find((each) => each.demand && searchProperty(each) === site.gsc_property);
  const isOldName = site.domain === MOVED.from;
  if (!searched && !isOldName) return;

  const last = getLatestFinalDate(gsc, siteUid);
  const first = site.domain === business(MOVED.slug).domain ? story.day(MOVED.daysAgo) : '';
  const from = last ? addDays(last, 1) : first;
  joinWrites(gsc.db, () => saveDays(story, site, searched ?? business(slug), from));
  const rules = classifyQueries({ dataDir: layout.root, gsc, workspace }, siteUid);
  saveRulesetInForce(workspace, siteUid, rules!);
}

/** Has the site's figures come from a property from now on, with its history complete the day after, if there was one. */
export function useProperty(story: Story, { site_uid }: Pick<SiteRow, 'site_uid'>, property: string): void {
  const { gsc } = story.service.context.stores;
  const now = new Date();
  const { source } = activateSource(gsc, site_uid, property, isoUtcNow(now));
  const dayAfter = new Date(now.getTime() + DAY_MS);
  if (dayAfter < story.end) markBackfillComplete(gsc, source!.source_id, isoUtcNow(dayAfter));
}

function saveDays(story: Story, site: SiteRow, searched: Business, from: string): void {
  const { gsc } = story.service.context.stores;
  const { site_uid: siteUid, created_at } = site;
  const filterScope = searchScope(site);
  const days = daysOf(searched, story.today);
  const end = pacificDateOf(story.end);
  const last = [
    addDays(pacificDateOf(new Date()), -LATEST),
    addDays(end, -(ENDS[site.slug] ?? 0)),
  ].sort()[0]!;
  for (const date of datesBetween([from, addDays(end, -DAYS_KEPT)].sort()[1]!, last)) {
    const collected = Math.max(Date.parse(created_at), Date.parse(date) + LATEST * DAY_MS);
    const fetchedAt = isoUtcNow(new Date(collected));
    const searches = searchesOn(searched, date, days);
    replaceDayBundle(gsc, {
      siteUid,
      date,
      dataState: 'final',
      fetchedAt,
      ...reportsOf(searches, filterScope),
    });
  }
}

/** What Google answers of a day's searches: totals and rows for the site's country, and by page for all. */
function reportsOf(all: Searches[], filterScope: string) {
  const here = all.filter(({ country }) => filterScope === 'unfiltered' || country === undefined);
  const byPage = all.flatMap((each) =>
    [each.page, ...(each.alsoPages ?? [])].map((page) => ({ ...each, page })),
  );
  const withWords = (searches: Searches[]) =>
    searches.filter((each) => each.query !== null) as (Searches & { query: string })[];
  return {
    propertyAnchor: { filterScope, row: totalOf(here) },
    pageAnchor: { row: totalOf(byPage) },
    queries: { filterScope, rows: groups(withWords(here), ({ query }) => ({ query })) },
    pages: { rows: groups(byPage, ({ page }) => ({ page })) },
    queryPages: { rows: groups(withWords(byPage), ({ query, page }) => ({ query, page })) },
  };
}

function groups<Each extends Searches, Keys extends object>(
  searches: Each[],
  keysOf: (each: Each) => Keys,
): (Keys & MetricRow)[] {
  const byKeys = Map.groupBy(searches, (each) => Object.values(keysOf(each)).join('\n'));
  return [...byKeys.values()].map((group) => ({ ...keysOf(group[0]!), ...totalOf(group)! }));
}

function totalOf(searches: Searches[]): MetricRow | undefined {
  if (searches.length === 0) return undefined;
  const sum = (figure: (each: Searches) => number) => sumOf(searches, figure);
  const impressions = sum((each) => each.impressions);
  const position = sum((each) => each.position * each.impressions) / impressions;
  return { clicks: sum((each) => each.clicks), impressions, position };
}
