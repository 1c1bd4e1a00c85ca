import {
  type ReplaceableStore,
  reinitialiseMissingStore,
} from '#engine/storage/generations/reinitialise-missing-store.ts';
import { command } from './command.ts';
import { targetOf, workspaceOptions } from './workspace-options.ts';

const { 'data-dir': dataDirOption } = workspaceOptions;

/** Asks for no confirmation: a database that still holds data is refused. */
export default command({
  operands: ['<dfs, gsc or workspace>'],
  options: { 'data-dir': dataDirOption },
  async run(values, [store]) {
    const { dataDir } = targetOf(values);
    const { file } = await reinitialiseMissingStore({ dataDir, store: store as ReplaceableStore });
    console.log(`${file} is there again, empty.`);
  },
});
