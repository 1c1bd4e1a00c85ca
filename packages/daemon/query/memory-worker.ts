import { setInterval } from 'node:timers';
import { workerData } from 'node:worker_threads';

/** Ends a query's process once it takes too much memory. While a statement runs, only another thread can. */

const OFTEN_MS = 20;
const mostBytes = workerData as number;

setInterval(() => {
  if (process.memoryUsage.rss() > mostBytes) process.kill(process.pid, 'SIGKILL');
}, OFTEN_MS);
