import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';

/** The stores as a task's own thread has them open. Only the writing thread may change the warehouse. */
export interface TaskStores {
  readonly dataDir: string;
  readonly gsc: GscStore;
  /** Read-only: the service's main thread does all writes to the workspace. */
  readonly workspace: WorkspaceStore;
}
