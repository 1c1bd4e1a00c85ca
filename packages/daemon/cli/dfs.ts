import { plural } from '#shared/plain-number.ts';
import { command, UsageError } from './command.ts';
import { finishedJob } from './finished-job.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

const ACTION = 'collect_pending';

export default command({
  options: {
    action: { type: 'string', value: ACTION, help: 'The only one that costs nothing' },
    ...jsonOption,
    ...workspaceOptions,
  },
  async run(values) {
    if (values.action !== ACTION) {
      throw new UsageError(
        `--action takes ${ACTION}. The application shows prices, and starts what is paid for.`,
      );
    }
    const job = await withService(targetOf(values), async (client) =>
      finishedJob(client, (await client.call('runs.dfs', { action: ACTION, dryRun: false })).job!),
    );
    const { collectedTasks = 0 } = job.result as { collectedTasks?: number };
    printAnswer(job.result, values, () => `Collected ${plural(collectedTasks, 'result')} (US$0).`);
  },
});
