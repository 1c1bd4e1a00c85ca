/** The status codes DataForSEO gives a task that decide what happens to it next. */
export const DFS_STATUS = {
  OK: 20000,
  TASK_CREATED: 20100,
  /** A final, valid answer that is empty. */
  NO_RESULTS: 40102,
  IN_PROGRESS_QUEUE: 40601,
  IN_PROGRESS_RUN: 40602,
} as const;
