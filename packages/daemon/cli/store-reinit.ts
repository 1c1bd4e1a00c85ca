/*
 * Creates one of a workspace's databases anew, empty, where it is missing. It works on the data
 * directory itself and asks no service, which is why it takes the folder as an option but no
 * socket.
 */
import { existsSync } from 'node:fs';
import {
  type ReplaceableStore,
  reinitialiseMissingStore,
} from '#engine/storage/generations/reinitialise-missing-store.ts';
import { CLI_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { command } from './command.ts';
import { targetOf, workspaceOptions } from './workspace-options.ts';

const { 'data-dir': dataDirOption } = workspaceOptions;

/** Asks for no confirmation: a database that still holds data is refused. */
export default command({
  operands: ['<dfs, gsc or workspace>'],
  options: { 'data-dir': dataDirOption },
  async run(values, [store]) {
    const { dataDir } = targetOf(values);
    // A folder that isn't there is an error of its own, with `serve` as the way to a new
    // workspace.
    if (!existsSync(dataDir)) {
      throw new AppError('not_found', 'There is no workspace yet.', {}, `\`${CLI_NAME} serve\` makes one.`);
    }
    const { file } = await reinitialiseMissingStore({ dataDir, store: store as ReplaceableStore });
    console.log(`${file} is there again, empty.`);
  },
});
