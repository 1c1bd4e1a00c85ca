import { getLatestResult } from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { askPage } from '../../live-checks/check-live-page.ts';
import type { ServiceContext } from '../../service-context.ts';
import { HttpFailure } from '../../sources/http/http-failure.ts';

/** Somebody waits for the answer. */
const LONGEST_MS = 20_000;

/** Whether all pages of an order are known to say what they said before the work on them. */
export async function areUnchanged(service: ServiceContext, { id, kind }: WorkOrderRow): Promise<boolean> {
  const saidBefore = getLatestResult(service.stores.control, id)?.saidBefore;
  // A repair seldom shows in what a page says.
  if (!saidBefore || kind === 'technical_repair') return false;
  const signal = AbortSignal.timeout(LONGEST_MS);
  for (const [url, said] of Object.entries(saidBefore)) {
    const answer = await askPage(service, url, { signal });
    if (answer instanceof HttpFailure || answer.page.contentSha256 !== said) return false;
  }
  return true;
}
