import { resolve } from 'node:path';
import { formatBytes } from '#shared/format-bytes.ts';
import { textsIn } from '#shared/texts-in.ts';
import { command } from './command.ts';
import { finishedJob } from './finished-job.ts';
import { printAnswer } from './print-answer.ts';
import { readNewPassphrase } from './read-passphrase.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

export default command({
  operands: ['<file>'],
  options: { ...jsonOption, ...workspaceOptions },
  async run(values, [file]) {
    const passphrase = await readNewPassphrase();
    const { result } = await withService(targetOf(values), async (client) => {
      const backup = { outputPath: resolve(file!), passphrase, async: true };
      return finishedJob(client, (await client.call('backup.export', backup)).job);
    });
    printAnswer(result, values, () =>
      [
        `Backed up and checked: ${result?.archivePath} (${formatBytes(Number(result?.bytes))}).`,
        ...textsIn(result?.warnings),
      ].join('\n'),
    );
  },
});
