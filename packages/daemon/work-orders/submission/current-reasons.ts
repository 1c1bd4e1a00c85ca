import { isDeepStrictEqual } from 'node:util';
import type { SubmissionResult } from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { ServiceContext } from '../../service-context.ts';
import { standingFacts, valuesOf } from '../facts-for-claims.ts';
import { resultsOfOthers } from './claims/grounds.ts';

/**
 * What the owner is asked about an order that waits, without the facts that had better not be saved any more. They would take
 * back what was saved since the check, or have what another order asked for and no longer does.
 */
export function currentReasons(
  stores: ServiceContext['stores'],
  order: WorkOrderRow,
  { needsInputReasons, factsToSave = {}, askedFrom = {} }: SubmissionResult,
): string[] {
  const facts = valuesOf(standingFacts(stores.workspace, order.site_uid));
  const outdated = Object.entries(askedFrom).flatMap(([key, { saved, other }]) => {
    const text = factsToSave[key]!;
    const now = facts[key] ?? null;
    if (now === text || (now !== null && now === other)) return [];
    if (!isDeepStrictEqual(now, saved))
      return {
        text,
        why: `The fact “${key}” has changed since this Work Order was checked. Have it checked again.`,
      };
    if (other === null || other === text) return [];
    const isAsked = (each: SubmissionResult) => [other, text].includes(each.factsToSave?.[key]);
    if (resultsOfOthers(stores, order).some(isAsked)) return [];
    return {
      text,
      why: `What another Work Order asks for the fact “${key}” has changed since this one was checked. Have it checked again.`,
    };
  });
  const whyNot = (reason: string) => outdated.find(({ text }) => reason.includes(`“${text}”`))?.why;
  return [...new Set(needsInputReasons.map((reason) => whyNot(reason) ?? reason))];
}
