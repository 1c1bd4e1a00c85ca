/*
 * Asks the running service about itself and prints the answer as rows of a label and a value. It
 * needs a service that answers, as nothing is read from the data directory here.
 */
import { portTaken } from '#shared/agents/port-taken.ts';
import type { DaemonStatus } from '#shared/daemon-registry/outputs/daemon-status.ts';
import { columns } from './columns.ts';
import { command } from './command.ts';
import { localTime } from './local-time.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

export default command({
  options: { ...jsonOption, ...workspaceOptions },
  async run(values) {
    const status = await withService(targetOf(values), (client) => client.call('daemon.status'));
    printAnswer(status, values, inWords);
  },
});

function inWords(status: DaemonStatus): string {
  const { triageCounts, activeJobs } = status;
  // A job of kind `read_pages` for `northside` becomes "read pages of northside". One without a
  // site loses the empty part, and with it the " of ".
  const jobs = activeJobs.map(({ kind, siteSlug }) =>
    [kind.replaceAll('_', ' '), siteSlug].filter(Boolean).join(' of '),
  );
  // Without an address for agents, the row says that the port is taken.
  return columns([
    ['Service', `version ${status.version}, process ${status.pid}, since ${localTime(status.startedAt)}`],
    ['Started by', status.runtime?.launchedBy ?? 'hand'],
    ['Data directory', status.dataDir],
    ['Socket', status.socketPath],
    ['Endpoint for agents', status.mcpAddress ?? Object.values(portTaken(status.mcpPort)).join(' ')],
    ['Sites', String(status.siteCount)],
    ['Inbox', `${triageCounts.total}, of which ${triageCounts.high} with high priority`],
    ['Jobs', jobs.join(', ') || 'none'],
  ]);
}
