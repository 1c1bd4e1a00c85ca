import { z } from 'zod';
import { wordsInFull } from '#gsc-segments/phrases.ts';
import type { WorkOrderPackage } from '#shared/daemon-registry/outputs/work-orders.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { suburbName } from '../../sites/typed-place.ts';
import { madeTool } from '../agent-tool.ts';

const MOST_JOBS = 20;

/** Some programs pass on only the beginning of a long answer, so what the work can't do without comes first. */
export const workOrderGet = madeTool({
  about: 'Everything needed to carry out one Work Order: brief, playbook, verified facts, pages, checks.',
  takes: z.strictObject({ workOrderId: z.string() }),
  async answer({ workOrderId: id }, ask) {
    const { package: whole } = await ask('workOrders.get', { id });
    // The package has each of these beside the order, ready to be read.
    const {
      brief_md: _brief,
      facts_snapshot_json: _facts,
      playbook_slug: _playbook,
      target_urls_json: _targets,
      redirect_rules_json: _redirects,
      acceptance_checks_json: _checks,
      site_uid: _site,
      ...workOrder
    } = whole.workOrder;
    const { verifiedFacts, localProofItems, playbookMd, ...rest } = whole;
    return {
      package: {
        ...rest,
        workOrder,
        playbookMd,
        verifiedFacts: verifiedFacts.map(({ fact_key, value_json, source_kind }) => ({
          key: fact_key,
          value: JSON.parse(value_json),
          source: source_kind,
        })),
        jobsByPlace: jobsByPlace(localProofItems),
        localProofItems: jobsToRead(whole),
      },
    };
  },
});

/**
 * A busy business has hundreds. Each place that the order names has its share: most jobs can be in the town around the
 * suburb that the page is for. After them come the newest.
 */
function jobsToRead({ workOrder, targetUrls, localProofItems }: WorkOrderPackage) {
  // Of the order's own brief alone: a decision for the whole site may name any place, and so may the site's host.
  const paths = targetUrls.map((target) => parsePageUrl(target)?.path);
  const told = ` ${wordsInFull([workOrder.title, ...paths, workOrder.brief_md].join(' '))} `;
  const named = localProofItems.filter(({ locality }) => told.includes(` ${suburbName(locality)} `));
  const places = [...Map.groupBy(named, ({ locality }) => suburbName(locality)).values()];
  const shares = places.flatMap((jobs) => jobs.slice(0, Math.ceil(MOST_JOBS / places.length)));
  return [...new Set([...shares, ...named, ...localProofItems])]
    .slice(0, MOST_JOBS)
    .map(({ id: _id, site_uid: _site, created_at: _created, ...job }) => job);
}

function jobsByPlace(jobs: WorkOrderPackage['localProofItems']): Record<string, number> {
  const byPlace = Map.groupBy(jobs, ({ locality, postcode }) => `${locality} ${postcode}`.trim());
  return Object.fromEntries([...byPlace].map(([place, { length }]) => [place, length]));
}
