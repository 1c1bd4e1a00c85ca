import type { AppStatus } from '#bridge/records/app-status.ts';

/** Where agents reach the service. A port stands there only while something listens on it. */
export function mcpFooterText(
  status: Pick<AppStatus, 'daemonConnected' | 'mcpRunning' | 'mcpPort'> | undefined,
): string {
  if (!status) return 'MCP: checking…';
  if (!status.daemonConnected) return 'MCP off (daemon offline)';
  return status.mcpRunning && status.mcpPort ? `127.0.0.1:${status.mcpPort}/mcp` : 'MCP off';
}
