import { parentPort } from 'node:worker_threads';
import { auditTexts } from './audit-claims.ts';
import { changedText } from './changed-text.ts';

const tasks = { auditTexts, changedText };
export type ClaimsTasks = typeof tasks;

export interface ClaimsRequest {
  task: keyof ClaimsTasks;
  input: unknown[];
}

parentPort!.on('message', ({ task, input }: ClaimsRequest) => {
  const run = tasks[task] as (...input: unknown[]) => unknown;
  parentPort!.postMessage(run(...input));
});
