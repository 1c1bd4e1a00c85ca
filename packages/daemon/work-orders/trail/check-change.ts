import { forgetSaidBefore, getLatestResult } from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { CanaryVerifyResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import type { CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import { askPage } from '../../live-checks/check-live-page.ts';
import type { ServiceContext } from '../../service-context.ts';
import { HttpFailure } from '../../sources/http/http-failure.ts';
import { isMerged } from './live-pages.ts';

/** Somebody waits for the answer. */
const LONGEST_MS = 20_000;

/**
 * Tells that all pages of a merged order still say what they said before the work on them. That is told once: much of it
 * doesn't show on its page, and nobody is to be held up.
 */
export async function checkChange(
  service: ServiceContext,
  { id, kind, status }: WorkOrderRow,
): Promise<CanaryVerifyResult['checks']> {
  if (!isMerged({ status })) return [];
  const { control } = service.stores;
  const saidBefore = getLatestResult(control, id)?.saidBefore;
  // A repair seldom shows in what a page says.
  if (!saidBefore || kind === 'technical_repair') return [];
  const signal = AbortSignal.timeout(LONGEST_MS);
  for (const [url, said] of Object.entries(saidBefore)) {
    const page = await askPage(service, url, { signal });
    if (page instanceof HttpFailure || page.contentSha256 !== said) return [];
  }
  const name: CanaryCheck = 'changePresent';
  const isFirst = forgetSaidBefore(control, id);
  return isFirst ? [{ name, passed: false, detail: 'No page of the order has changed' }] : [];
}
