import { createHash } from 'node:crypto';
import { SCHEDULED_TASK_RUN_DUE_NAME, SCHEDULED_TASK_SERVE_NAME } from '#shared/brand.ts';

/** What earlier versions called the tasks of every user alike. */
export const LEGACY_SCHEDULED_TASK_NAMES = [SCHEDULED_TASK_SERVE_NAME, SCHEDULED_TASK_RUN_DUE_NAME] as const;

/** This user's tasks, the background service first. */
export function scheduledTaskNames(account: string): [serve: string, runDue: string] {
  return [
    perUserTaskName(SCHEDULED_TASK_SERVE_NAME, account),
    perUserTaskName(SCHEDULED_TASK_RUN_DUE_NAME, account),
  ];
}

/** Task names are the whole computer's, so each user's carry a mark of the account. Windows ignores its case. */
export function perUserTaskName(stem: string, account: string): string {
  const digest = createHash('sha256').update(account.toLowerCase()).digest('hex');
  return `${stem}-${digest.slice(0, 8)}`;
}

/** The signed-in account as Windows writes it, or null when the environment does not name it. */
export function windowsUserId(env: NodeJS.ProcessEnv): string | null {
  const user = env.USERNAME?.trim();
  const domain = env.USERDOMAIN?.trim();
  if (!user) return null;
  return domain ? `${domain}\\${user}` : user;
}
