import { consoleLogPathFor, logPathFor } from '#engine/daemon/log-paths.ts';
import { readLogTail } from '#engine/daemon/log-tail.ts';
import { scrubLogText } from '#engine/daemon/scrub-log-text.ts';
import { forTerminal } from '../log/for-terminal.ts';
import { command, wholeNumber } from './command.ts';
import { targetOf, workspaceOptions } from './workspace-options.ts';

const { 'data-dir': dataDirOption } = workspaceOptions;

export default command({
  options: {
    lines: { type: 'string', value: 'number', help: 'How many lines of each log; 50 when left out' },
    'data-dir': dataDirOption,
  },
  async run(values) {
    const lines = wholeNumber('lines', values.lines, [1, 1_000_000]);
    const { dataDir } = targetOf(values);
    // What a service printed that was started in the background tells why one that has no log of its own yet failed.
    for (const path of [consoleLogPathFor(dataDir), logPathFor(dataDir)]) {
      const tail = await readLogTail(path, lines);
      console.log(`${path}${tail ? '' : ' (nothing yet)'}`);
      for (const line of tail ?? []) console.log(`  ${forTerminal(scrubLogText(line))}`);
    }
  },
});
