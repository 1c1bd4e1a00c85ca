import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { refuseDirectPaidRun } from '#shared/refuse-direct-paid-run.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { requireSite } from '../../sites/require-site.ts';
import { requireToday } from '../../sure-clock.ts';
import { answerCost } from '../../visibility/bought-batches.ts';
import { spendHeadroom } from '../spend-headroom.ts';
import { dfsPayload } from './dfs-payload.ts';
import { previewRun } from './preview-run.ts';
import { type Price, priceOf } from './price-of.ts';

type Asked = DaemonInput<'visibility.runBatch'>;
type BatchPayload = Extract<PaidRunPayload, { kind: 'llm_visibility' }>;

/** Tells what it costs to ask AI assistants. Only once a small run has shown the cost can a larger one be confirmed. */
export async function priceBatch(
  service: ServiceContext,
  asked: Asked,
): Promise<DaemonOutput<'visibility.runBatch'>> {
  if (asked.dryRun === false) refuseDirectPaidRun('An AI visibility batch');
  // Saved answers that are too old by now would count as free.
  await requireToday(service);
  const site = requireSite(service.stores.workspace, { siteUid: asked.siteUid });
  // None of these changes what is sent.
  const { async: _async, submitOnly: _submitOnly, dryRun: _dryRun, ...kept } = asked;
  const payload = batchPayload(service, site, kept);
  const { prompts, engines, samples, isCostProofRun } = payload;
  const { verified } = answerCost(service.stores.dfs);
  const price = priceOf(service, payload);
  const note = whyNotYet(service, payload, price);
  const preview = note
    ? null
    : previewRun(service, { method: 'visibility.runBatch', site, payload, asked: kept }, price);
  return {
    job: null,
    deduplicated: false,
    result: {
      dryRun: true,
      batchId: null,
      isCostProofRun,
      engines,
      promptCount: prompts.length,
      samplesPerPrompt: samples,
      totalTasks: price.known + price.toBuy,
      estimatedMicros: price.estimatedMicros,
      actualMicros: 0,
      submittedTasks: 0,
      cacheHits: price.known,
      costProofVerified: verified,
      headroom: spendHeadroom(service),
      ...(note && { note }),
      ...(preview && { preview }),
    },
  };
}

/** Exactly what a batch would send. */
export function batchPayload({ stores }: Stored, site: SiteRow, asked: Asked): BatchPayload {
  const { prompts, ...more } = asked;
  return dfsPayload({ stores }, site, {
    ...more,
    action: 'llm_visibility',
    queries: prompts,
  }) as BatchPayload;
}

/** Why a batch can't be bought at this moment, whichever method priced it. */
export function whyNotYet(
  { stores }: Stored,
  { isCostProofRun }: BatchPayload,
  { toBuy }: Price,
): string | null {
  if (isCostProofRun && toBuy === 0) {
    return 'These answers were bought before, so they show no cost. Ask something else.';
  }
  if (isCostProofRun || answerCost(stores.dfs).verified) return null;
  return 'Run the small cost check first: it shows what one answer really costs.';
}
