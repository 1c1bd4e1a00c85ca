import { resolve } from 'node:path';
import { ofWorkspace, restoreBackupToNewDirectory } from '#engine/backup/restore-backup.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { command, UsageError } from './command.ts';
import { printAnswer } from './print-answer.ts';
import { openWithPassphrase } from './read-passphrase.ts';
import { jsonOption, targetOf, workspaceOptions } from './workspace-options.ts';

const { 'data-dir': dataDirOption } = workspaceOptions;

/** Needs no service: a workspace that can't be opened is the usual reason for it. */
export default command({
  operands: ['<backup file>'],
  options: {
    to: { type: 'string', value: 'folder', help: 'A new, empty folder for the restored workspace' },
    ...jsonOption,
    'data-dir': dataDirOption,
  },
  async run(values, [file]) {
    if (!values.to) throw new UsageError('--to tells which new folder to restore into.');
    const ending = new AbortController();
    process.once('SIGINT', () => ending.abort());
    const liveDataDir = targetOf(values).dataDir;
    const targetDir = resolve(values.to);
    const restored = await openWithPassphrase((passphrase) =>
      restoreBackupToNewDirectory({
        archivePath: resolve(file!),
        passphrase,
        targetDir,
        liveDataDir,
        signal: ending.signal,
      }),
    );
    const { targetDataDir, activateCommand, verification, revokedAgentTokens } = restored;
    printAnswer({ targetDataDir, activateCommand, revokedAgentTokens }, values, () =>
      [
        `Restored and checked in ${targetDataDir}. The workspace in use was not touched.`,
        ...verification.warnings,
        ...(revokedAgentTokens > 0
          ? ["The agents' tokens in it no longer hold. Make new ones in Settings › Agents and MCP."]
          : []),
        `To switch to it, close ${PRODUCT_NAME}, run \`${CLI_NAME} stop${ofWorkspace(liveDataDir)}\` and then \`${activateCommand}\`.`,
      ].join('\n'),
    );
  },
});
