import { resolve } from 'node:path';
import { activateRestoredDataDirectory } from '#engine/backup/activate-restored.ts';
import { ofWorkspace } from '#engine/backup/restore-backup.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { command } from './command.ts';
import { localTime } from './local-time.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, workspaceOptions } from './workspace-options.ts';

const { 'data-dir': dataDirOption } = workspaceOptions;

/** Asks for no confirmation: the workspace that was there before is kept, and can be switched back to. */
export default command({
  operands: ['<restored folder>'],
  options: { ...jsonOption, 'data-dir': dataDirOption },
  async run(values, [folder]) {
    const switched = await activateRestoredDataDirectory({
      restoredDir: resolve(folder!),
      liveDataDir: targetOf(values).dataDir,
    });
    printAnswer(switched, values, ({ activeDataDir, previousDataDir, purgedSites }) =>
      [
        'The restored workspace is in use from the next start on.',
        ...purgedSites.map(
          ({ name, purgedAt }) => `${name} was removed on ${localTime(purgedAt)}, and is back with it.`,
        ),
        ...(previousDataDir
          ? [
              `The one before is kept in ${previousDataDir}.`,
              `To go back to it, close ${PRODUCT_NAME}, run \`${CLI_NAME} stop${ofWorkspace(activeDataDir)}\`, give ${activeDataDir} another name, and then rename the kept folder to ${activeDataDir}.`,
            ]
          : []),
      ].join('\n'),
    );
  },
});
