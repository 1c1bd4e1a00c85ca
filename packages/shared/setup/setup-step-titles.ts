import type { SetupStepId } from './setup-steps.ts';

export const SETUP_STEP_TITLES: Readonly<Record<SetupStepId, string>> = {
  welcome: 'Welcome',
  site: 'First site',
  service: 'Background service',
  google: 'Google',
  keys: 'PageSpeed and DataForSEO',
  backup: 'Backups',
  done: 'Done',
};
