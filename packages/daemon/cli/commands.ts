import type { Command } from './command.ts';

export interface CommandEntry {
  name: string;
  summary: string;
  /** Each is loaded only when asked for, since one of them brings the whole service. */
  load: () => Promise<{ default: Command }>;
}

export const commands: readonly CommandEntry[] = [
  {
    name: 'serve',
    summary: 'Run the background service until it is stopped',
    load: () => import('./serve.ts'),
  },
  {
    name: 'run-due',
    summary: 'Do everything that is due, starting the service when needed',
    load: () => import('./run-due.ts'),
  },
  { name: 'stop', summary: 'Stop the background service', load: () => import('./stop.ts') },
  { name: 'status', summary: 'Show what the service is doing', load: () => import('./status.ts') },
  {
    name: 'doctor',
    summary: 'Look for what keeps the workspace from working, and say what helps',
    load: () => import('./doctor.ts'),
  },
  { name: 'logs', summary: "Show the end of the service's logs", load: () => import('./logs.ts') },
  {
    name: 'store reinit',
    summary: 'Start a database that was lost again, empty',
    load: () => import('./store-reinit.ts'),
  },
  {
    name: 'service status',
    summary: 'Show whether the service starts when you log in',
    load: () => import('./service-status.ts'),
  },
  {
    name: 'service enable',
    summary: 'Start the service whenever you log in, and now',
    load: () => import('./service-enable.ts'),
  },
  {
    name: 'service disable',
    summary: 'No longer start the service when you log in',
    load: () => import('./service-disable.ts'),
  },
  {
    name: 'setup status',
    summary: 'Show what is set up, and what sets up the rest',
    load: () => import('./setup-status.ts'),
  },
  { name: 'sites list', summary: 'List the sites', load: () => import('./sites-list.ts') },
  { name: 'sites add', summary: 'Add a site', load: () => import('./sites-add.ts') },
  {
    name: 'auth status',
    summary: 'Show which sign-ins and keys are saved',
    load: () => import('./auth-status.ts'),
  },
  {
    name: 'auth google',
    summary: 'Sign in to Google',
    load: () => import('./auth-google.ts'),
  },
  {
    name: 'auth pagespeed-key set',
    summary: 'Save a PageSpeed Insights API key',
    load: () => import('./auth-pagespeed-key-set.ts'),
  },
  {
    name: 'alerts test',
    summary: 'Show a test notification',
    load: () => import('./alerts-test.ts'),
  },
  {
    name: 'enquiries verdict',
    summary: 'Record what became of an enquiry, and what a won one is worth',
    load: () => import('./enquiries-verdict.ts'),
  },
  {
    name: 'backup export',
    summary: 'Back up the whole workspace into one encrypted file',
    load: () => import('./backup-export.ts'),
  },
  {
    name: 'backup verify',
    summary: 'Check whether a backup is whole',
    load: () => import('./backup-verify.ts'),
  },
  {
    name: 'backup schedule',
    summary: 'Show or set the nightly backup',
    load: () => import('./backup-schedule.ts'),
  },
  {
    name: 'restore activate',
    summary: 'Switch to a restored workspace',
    load: () => import('./restore-activate.ts'),
  },
  {
    name: 'restore',
    summary: 'Restore a backup into a new folder',
    load: () => import('./restore.ts'),
  },
  {
    name: 'dfs',
    summary: 'Collect finished DataForSEO results',
    load: () => import('./dfs.ts'),
  },
];
