import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { DfsRunResult } from '#shared/daemon-registry/outputs/dfs-runs.ts';
import type { ServiceContext } from '../../service-context.ts';
import { runResult } from '../run-result.ts';
import { planTasks } from './plan-tasks.ts';
import { previewRun, priceOf } from './preview-run.ts';
import { whyNotYet } from './price-batch.ts';

/** The price of a run, to be confirmed. */
export function pricedRun(
  service: ServiceContext,
  action: DfsRunResult['action'],
  run: Parameters<typeof previewRun>[1],
): DaemonOutput<'runs.dfs'> {
  const price = priceOf(service, run.payload);
  const note = run.payload.kind === 'llm_visibility' ? whyNotYet(service, run.payload, price) : null;
  const preview = note ? null : previewRun(service, run).preview;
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
