import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { MAX_DIGEST_BYTES, weeklyDigestFileName } from '#engine/reports/weekly-digest-path.ts';
import type { WeeklyDigestState } from '#engine/reports/weekly-digest-state.ts';
import { saveWholeFile } from '#engine/storage/save-whole-file.ts';
import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { getWeeklyDigestState, saveWeeklyDigestState } from '#engine/storage/workspace/weekly-digests.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { weeklyHtml } from '#shared/reports/weekly/weekly-document.ts';
import type { WeeklyInputs } from '#shared/reports/weekly/weekly-inputs.ts';
import { weeklyReport } from '#shared/reports/weekly/weekly-report.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { requireBranding } from '../require-branding.ts';
import { digestInputs, isWeekComplete } from './digest-inputs.ts';
import { owedMonday } from './mondays.ts';

const AGAIN_MS = HOUR_MS;

/** Each Monday morning a page about the week, for every site whose owner wants one. */
export const weeklyDigests: DueTask = {
  name: 'weekly_digests',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => owedSites(service).length > 0,
  run: async ({ service, signal }) => {
    for (const { site, monday } of owedSites(service)) {
      signal.throwIfAborted();
      await makeDigest(service, site, monday);
    }
    return {};
  },
};

function owedSites({ stores }: Stored): { site: SiteRow; monday: string }[] {
  const { workspace } = stores;
  const now = new Date();
  return listSites(workspace).flatMap((site) => {
    const state = getWeeklyDigestState(workspace, site.site_uid);
    const monday = state && owedMonday(state, now);
    return monday !== null && !isResting(state!, monday, now) ? [{ site, monday }] : [];
  });
}

/** An attempt that lies further ahead than any is put off was set by a clock that has been set back since. */
function isResting({ retry }: WeeklyDigestState, monday: string, now: Date): boolean {
  const wait = retry?.monday === monday ? Date.parse(retry.after) - now.getTime() : 0;
  return wait > 0 && wait <= AGAIN_MS;
}

async function makeDigest(service: ServiceContext, site: SiteRow, monday: string): Promise<void> {
  const { workspace } = service.stores;
  const siteUid = site.site_uid;
  /** Nothing is kept for a site that was removed meanwhile, or whose owner turned the reports off. */
  const save = (change: () => Partial<WeeklyDigestState>) => {
    if (!getSite(workspace, siteUid)) return;
    const state = getWeeklyDigestState(workspace, siteUid);
    if (!state?.firstMonday || state.firstMonday > monday) return;
    saveWeeklyDigestState(workspace, siteUid, { ...state, ...change() });
  };
  const again = (reason: 'waiting' | 'failed') => () => ({
    retry: { monday, reason, after: isoUtcNow(new Date(Date.now() + AGAIN_MS)) },
  });
  try {
    const inputs = await digestInputs(service, site);
    if (isWeekComplete(service.stores, site, inputs, monday)) {
      save(() => ({ last: { monday, ...writeDigest(service, inputs) }, retry: null }));
    } else {
      save(again('waiting'));
    }
  } catch (error) {
    service.log.error(`The weekly report of ${site.domain} could not be made.`, error);
    save(again('failed'));
  }
}

/** Page paths stay out of it: nobody looks at the file before it may be handed on. */
function writeDigest({ stores }: Stored, inputs: WeeklyInputs) {
  const { site, search, traffic } = inputs;
  const { brand, revision } = requireBranding(stores.workspace, site.site_uid);
  const html = weeklyHtml(weeklyReport(inputs), brand);
  if (Buffer.byteLength(html) > MAX_DIGEST_BYTES) throw new Error('The report is larger than 1 MiB.');
  const name = weeklyDigestFileName(site.site_uid, traffic.endDate);
  saveWholeFile(join(stores.layout.reportsDir, name), html);
  const scope = [site.site_uid, search.property, traffic.property, traffic.endDate, revision];
  return {
    generated: isoUtcNow(),
    end: traffic.endDate,
    scope: sha256(JSON.stringify(scope)),
    hash: sha256(html),
  };
}

function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}
