import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { DfsRunResult } from '#shared/daemon-registry/outputs/dfs-runs.ts';
import type { ServiceContext } from '../../service-context.ts';
import { runResult } from '../run-result.ts';
import { planTasks } from './plan-tasks.ts';
import { previewRun, type RunToPrice } from './preview-run.ts';
import { whyNotYet } from './price-batch.ts';
import { priceOf } from './price-of.ts';

/** The price of a run, to be confirmed. */
export function pricedRun(
  service: ServiceContext,
  action: DfsRunResult['action'],
  run: RunToPrice,
): DaemonOutput<'runs.dfs'> {
  const price = priceOf(service, run.payload);
  const note = run.payload.kind === 'llm_visibility' ? whyNotYet(service, run.payload, price) : null;
  const preview = note ? null : previewRun(service, run, price);
  const result = runResult(service, {
    dryRun: true,
    action,
    mode: planTasks(service.stores, run.payload).mode,
    estimatedMicros: price.estimatedMicros,
    cacheHits: price.known,
    cacheMisses: price.toBuy,
    ...(note && { details: { note } }),
    ...(preview && { preview }),
  });
  return { job: null, deduplicated: false, result };
}
