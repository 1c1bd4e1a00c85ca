import { onTestFinished } from 'vitest';
import {
  type OpenWorkspaceOptions,
  WorkspaceManager,
} from '#engine/storage/generations/workspace-manager.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** An open workspace, a new one unless a data directory is given. It closes when the test ends. */
export async function openWorkspace(options: OpenWorkspaceOptions = {}): Promise<WorkspaceManager> {
  const manager = await WorkspaceManager.open({ dataDir: temporaryFolder(), lockTimeoutMs: 0, ...options });
  onTestFinished(() => manager.close());
  return manager;
}
