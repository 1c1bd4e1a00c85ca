import { isDeepStrictEqual } from 'node:util';
import type {
  SubmissionResult,
  WorkOrderSubmissionRow,
} from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { ServiceContext } from '../../service-context.ts';
import { standingFacts, valuesOf } from '../facts-for-claims.ts';
import { resultsOfOthers } from './claims/grounds.ts';

/**
 * Tells which facts the owner had better not save any more as the check of an order has asked for them. That would take back
 * what was saved since, or save what another order asked for and no longer does.
 */
export function outdatedAnswers(
  stores: ServiceContext['stores'],
  order: WorkOrderRow,
  { result_json: result }: WorkOrderSubmissionRow,
): string[] {
  const { factsToSave = {}, askedFrom = {} }: Partial<SubmissionResult> = JSON.parse(result ?? '{}');
  const facts = valuesOf(standingFacts(stores.workspace, order.site_uid));
  const others = resultsOfOthers(stores, order);
  return Object.entries(askedFrom).flatMap(([key, { saved, other }]) => {
    const text = factsToSave[key];
    const now = facts[key] ?? null;
    if (now === text || (now !== null && now === other)) return [];
    if (!isDeepStrictEqual(now, saved))
      return `The fact “${key}” has changed since this Work Order was checked. Have it checked again.`;
    const asked: unknown[] = others.map((each) => each.factsToSave?.[key]);
    return other === null || other === text || asked.includes(other) || asked.includes(text)
      ? []
      : `What another Work Order asks for the fact “${key}” has changed since this one was checked. Have it checked again.`;
  });
}
