import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { plural } from '#shared/plain-number.ts';
import { command, wholeNumber } from './command.ts';
import { ensureService } from './ensure-service.ts';
import { jobFailure } from './finished-job.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

export default command({
  options: {
    'timeout-minutes': {
      type: 'string',
      value: 'number',
      help: 'How long to wait for its end; 180 when left out',
    },
    ...jsonOption,
    ...workspaceOptions,
  },
  async run(values) {
    const minutes = wholeNumber('timeout-minutes', values['timeout-minutes'], [1, 1440]) ?? 180;
    const target = targetOf(values);
    await ensureService(target);
    const { job, result } = await withService(target, (client) =>
      client.call('runs.runDue', {}, minutes * MINUTE_MS),
    );
    if (!result) throw jobFailure(job);
    // What could not be done, as while this computer is offline, is told here and done later. Ending with 1 would have
    // systemd, which starts this every morning, call the whole session degraded.
    printAnswer(result, values, inWords);
  },
});

function inWords({ errors, sitesSnapshotted }: DueRunResult): string {
  const count = sitesSnapshotted.length;
  const sites = count === 0 ? '' : `, with the figures of ${plural(count, 'site')}`;
  if (errors.length === 0) return `Everything that was due is done${sites}.`;
  // Several sites may have the same to tell.
  const messages = new Set(errors.map(({ message }) => `  ${message}`));
  return ['Some of what was due could not be done:', ...messages].join('\n');
}
