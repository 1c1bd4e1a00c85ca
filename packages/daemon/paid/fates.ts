import { DFS_STATUS } from '#dfs/task-status.ts';
import type { DispatchMode } from '#engine/storage/spend/dispatch-intents.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import {
  type AnsweredTask,
  accountProblem,
  chargeOf,
  type DataForSeoAnswer,
} from '../sources/dataforseo/ask-dataforseo.ts';

/** What became of a task that was sent. */
export type Fate =
  | {
      is: 'bought';
      taskId: string;
      micros: number;
      /** What a live request brought. One whose answer got lost has none, and never will. */
      result?: unknown[];
    }
  /** Some failures are charged all the same. */
  | {
      is: 'refused';
      micros: number;
      why: string;
      /** What would keep every other request from being taken on too. */
      problem?: AppError;
    }
  /** It may have been taken on, and nobody has said so. */
  | { is: 'unknown'; why: string };

/** The provider's own faults. They don't tell whether the work was done. */
const isItsFault = (code: number) => code >= 50_000;

/** Reads each task's fate out of an answer, by the tag that it was sent with. */
export function fatesIn(answer: DataForSeoAnswer, tags: readonly string[], mode: DispatchMode): Fate[] {
  const { code, message, tasks } = answer;
  const byTag = new Map(tasks.map((task) => [task.data?.tag, task]));
  return tags.map((tag) => {
    const task = byTag.get(tag);
    if (task) return fateOf(task, mode);
    const why = wordsOf(code, message);
    const problem = accountProblem(code);
    if (problem) return { is: 'refused', micros: 0, why, problem };
    const isRefused = tasks.length === 0 && code >= 40_000 && !isItsFault(code);
    return isRefused ? { is: 'refused', micros: 0, why } : { is: 'unknown', why };
  });
}

function fateOf(task: AnsweredTask, mode: DispatchMode): Fate {
  const { id, status_code: code, status_message: message, cost, result } = task;
  const why = wordsOf(code, message);
  const micros = chargeOf(cost);
  const isTaken =
    mode === 'live'
      ? code === DFS_STATUS.OK || code === DFS_STATUS.NO_RESULTS
      : code === DFS_STATUS.TASK_CREATED;
  if (isTaken) {
    if (!id || micros === null) return { is: 'unknown', why };
    return { is: 'bought', taskId: id, micros, ...(mode === 'live' && { result: result ?? [] }) };
  }
  const isFinal = code >= 40_000 && !isItsFault(code) && !isWaiting(code);
  if (!isFinal) return { is: 'unknown', why };
  const problem = accountProblem(code);
  return { is: 'refused', micros: micros ?? 0, why, ...(problem && { problem }) };
}

export function isWaiting(code: number): boolean {
  return code === DFS_STATUS.IN_PROGRESS_QUEUE || code === DFS_STATUS.IN_PROGRESS_RUN;
}

export function wordsOf(code: number, message: string | null | undefined): string {
  return `DataForSEO answered ${code}: ${message ?? ''}`.trim();
}
