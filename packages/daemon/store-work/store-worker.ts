import { parentPort, workerData } from 'node:worker_threads';
import { type Change, watchChanges } from '#engine/storage/changes.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { readingTasks, writingTasks } from '../store-tasks.ts';
import type { TaskStores } from './task-stores.ts';

/** What a thread of store work is told and what it answers. */

export interface WorkerSetup {
  dataDir: string;
  workspaceDb: string;
  writes: boolean;
}

export type TaskName = keyof typeof tasks;

export interface WorkerRequest {
  id: number;
  task: TaskName;
  input: unknown;
  /** The part of the input that nobody else has. */
  handedOver: ArrayBuffer[];
}

export type WorkerMessage =
  | { type: 'changed'; changes: Change[] }
  | { type: 'done'; id: number; output: unknown }
  | { type: 'failed'; id: number; error: ReturnType<AppError['toEnvelope']>['error'] };

const tasks = { ...readingTasks, ...writingTasks };
const port = parentPort!;
const { dataDir, workspaceDb, writes } = workerData as WorkerSetup;
const stores = openStores();

port.on('message', ({ id, task, input, handedOver }: WorkerRequest) => {
  try {
    const run = tasks[task] as (stores: TaskStores, input: unknown) => unknown;
    tell({ type: 'done', id, output: run(stores, input) });
  } catch (error) {
    tell({ type: 'failed', id, error: toPlainAppError(error).toEnvelope().error });
  }
  // Left to itself, the memory of long answers piles up.
  for (const buffer of handedOver) buffer.transfer(0);
});

function openStores(): TaskStores {
  const gsc = new GscStore(layoutFor(dataDir).gscDb, {
    readOnly: !writes,
    create: false,
    migrateExisting: false,
  });
  if (writes) {
    watchChanges(gsc.db, (changes) => tell({ type: 'changed', changes }));
    // A history is written day by day, and little of it is read again: a larger cache would save no time. Most pages of
    // its indexes change with every day, so they reach the file itself only once in a while, from a log of 32 MB.
    gsc.db.exec('PRAGMA cache_size = -8192; PRAGMA wal_autocheckpoint = 8000');
  }
  return { dataDir, gsc, workspace: new WorkspaceStore(workspaceDb, true) };
}

function tell(message: WorkerMessage): void {
  port.postMessage(message);
}
