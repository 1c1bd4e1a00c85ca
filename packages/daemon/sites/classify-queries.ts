import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import {
  classifyStoredQueries,
  deleteStaleClassifications,
  getQueries,
  getUnclassifiedQueryIds,
  getUnclassifiedQueryIdsOn,
  type SourceDays,
} from '#engine/storage/warehouse/query-classifications.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { queryClassifier } from '#gsc-segments/query-classifier.ts';
import type { SiteSegmentationSettings } from '#shared/daemon-registry/outputs/sites.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { segmentationOf, segmentRules } from './segmentation.ts';

/** Each commit makes open screens read again, so there are few. More at once would take too much memory. */
const BATCH = 20000;

/**
 * Brings a site's stored searches in line with its settings: the Search Console property they come from, and the
 * segment of each query. Answers the hash of the rules that every query is now sorted by, or null without a site.
 * Cut short, it goes on where it was.
 */
export function classifyQueries({ gsc, workspace }: TaskStores, siteUid: string): string | null {
  const site = getSite(workspace, siteUid);
  if (!site) return null;
  activateSource(gsc, siteUid, site.gsc_property);

  const segmentation = segmentationOf(workspace, site);
  const { rulesetHash } = segmentation;
  // What earlier rules made of the queries is shown until these rules are through.
  if (site.gsc_ruleset_hash === rulesetHash) deleteStaleClassifications(gsc, siteUid, rulesetHash);
  classify(gsc, site, segmentation, getUnclassifiedQueryIds(gsc, siteUid, rulesetHash));
  return rulesetHash;
}

/** Sorts the queries of some days. Whoever stores days does it in the same transaction, so that none is read unsorted. */
export function classifyDays({ gsc, workspace }: TaskStores, days: SourceDays): void {
  const site = getSite(workspace, days.siteUid);
  if (!site) return;
  const segmentation = segmentationOf(workspace, site);
  classify(gsc, site, segmentation, getUnclassifiedQueryIdsOn(gsc, days, segmentation.rulesetHash));
}

function classify(
  gsc: GscStore,
  site: SiteRow,
  segmentation: SiteSegmentationSettings,
  queryIds: readonly number[],
): void {
  if (queryIds.length === 0) return;
  const classesOf = queryClassifier(segmentRules(site, segmentation));
  for (let start = 0; start < queryIds.length; start += BATCH) {
    const batch = getQueries(gsc, queryIds.slice(start, start + BATCH));
    const classes = classesOf(batch.map((query) => query.query_text));
    const items = batch.map(({ query_id: queryId }, index) => ({ queryId, ...classes[index]! }));
    classifyStoredQueries(gsc, site.site_uid, segmentation.rulesetHash, items);
  }
}
