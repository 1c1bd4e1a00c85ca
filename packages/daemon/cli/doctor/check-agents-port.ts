import type { DaemonTarget } from '#engine/daemon/await-daemon.ts';
import { portTaken } from '#shared/agents/port-taken.ts';
import { withService } from '../workspace-options.ts';
import { type Diagnosis, found } from './diagnosis.ts';

/** Whether a running service can be reached by agents. */
export async function checkAgentsPort(service: DaemonTarget): Promise<Diagnosis> {
  const { mcpAddress, mcpPort } = await withService(service, (client) => client.call('mcp.tokens.list'));
  if (mcpAddress !== null) return found('ok', `Agents connect to ${mcpAddress}.`);
  const { message, next } = portTaken(mcpPort);
  return found('problem', message, next);
}
