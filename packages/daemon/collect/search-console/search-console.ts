import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { plainDate } from '#shared/plain-date.ts';
import { plural } from '#shared/plain-number.ts';
import { missingFor } from '../../missing/missing.ts';
import { saveReadiness } from '../../releases/release-readiness.ts';
import { deleteSearchFindings } from '../../sites/delete-search-findings.ts';
import { sortQueries } from '../../sites/follow-settings.ts';
import { type Collected, type CollectHelpers, collector, type Source, stopOf } from '../collector.ts';
import { collectDays } from './collect-days.ts';
import { completeDays, daysDue } from './missing-days.ts';
import { saveDiagnosis } from './save-diagnosis.ts';
import { saveGaps, UNREAD_DAYS } from './save-gaps.ts';
import { isWanted, searchTarget } from './search-target.ts';
import { surveyDays } from './survey-days.ts';

const SOURCE: Source = { name: 'Search Console', setting: 'gsc_property' };

/** The days that Google has finished since last time, and whatever is missing or has changed among those before. */
export const searchConsole = collector(SOURCE, collectSearches);

async function collectSearches(site: SiteRow, helpers: CollectHelpers): Promise<Collected> {
  const { service, signal } = helpers;
  const target = await searchTarget(service, site);
  if (!target) {
    deleteSearchFindings(service.stores.workspace, site.site_uid);
    return { got: null, missing: [] };
  }
  const { gsc } = service.stores;
  const due = (latest: string) => daysDue(gsc, target, latest, new Date());
  const survey = await surveyDays(service, target, due, signal);
  const { settledThrough } = survey;

  const reasons = new Set<string>();
  let stoppedBy: AppError | undefined;
  try {
    const failures = await collectDays(target, survey, helpers);
    for (const error of failures.values()) reasons.add(missingFor(error).text);
  } catch (error) {
    signal.throwIfAborted();
    // The days collected before the failure are stored and count.
    reasons.add(missingFor(error).text);
    stoppedBy = stopOf(error);
  }
  const after = getSite(service.stores.workspace, site.site_uid);
  // The country was changed meanwhile, and the days left out are no gaps.
  if (after && !isWanted(service, target)) return collectSearches(after, helpers);
  if (settledThrough === null) {
    saveGaps(service, site, target, null);
    return { got: 'Google shows no searches of this property yet.', missing: [], isNews: false };
  }
  const wanted = survey.missing.filter((date) => date <= settledThrough);
  const complete = completeDays(gsc, target, wanted.at(-1) ?? settledThrough, settledThrough);
  const collected = wanted.filter((date) => complete.has(date)).length;
  const missing = wanted.length - collected;
  const isNews = collected > 0 || survey.changed.length > 0;
  if (isNews) {
    // New days are stored sorted. A restored copy may hold others, and what earlier rules made of them.
    await sortQueries(service, site.site_uid);
    await saveDiagnosis(service, site.site_uid);
  }
  await saveReadiness(service, site.site_uid);
  const upTo = `up to ${plainDate(settledThrough)}`;
  const unread = `${plural(missing, 'day')} of search figures ${upTo} could not be read.`;
  const why = [...reasons].join(' ');
  // What keeps every day from being read is no gap, and is told where it can be put right.
  saveGaps(service, site, target, missing > 0 && !stoppedBy ? { title: unread, detail: why } : null);
  if (missing === 0) {
    const news = collected > 0 ? `, ${plural(collected, 'day')} of them new` : '';
    return { got: `All search figures ${upTo}${news}.`, missing: [], isNews };
  }
  return {
    got: collected > 0 ? `${plural(collected, 'day')} of search figures.` : null,
    missing: [{ reason: stoppedBy ? missingFor(stoppedBy).reason : UNREAD_DAYS, text: `${unread} ${why}` }],
    isNews,
    stoppedBy,
  };
}
