import { resolve } from 'node:path';
import { command } from './command.ts';
import { finishedJob } from './finished-job.ts';
import { printAnswer } from './print-answer.ts';
import { openWithPassphrase } from './read-passphrase.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

export default command({
  operands: ['<file>'],
  options: { ...jsonOption, ...workspaceOptions },
  async run(values, [file]) {
    const job = await openWithPassphrase((passphrase) =>
      withService(targetOf(values), async (client) => {
        const backup = { archivePath: resolve(file!), passphrase, async: true };
        return finishedJob(client, (await client.call('backup.verify', backup)).job);
      }),
    );
    const { valid = false, errors = [], warnings = [] } = job.result as Partial<Check>;
    printAnswer(job.result, values, () =>
      [valid ? 'The backup is whole.' : 'The backup is damaged:', ...errors, ...warnings].join('\n'),
    );
    if (!valid) process.exitCode = 1;
  },
});

interface Check {
  valid: boolean;
  errors: string[];
  warnings: string[];
}
