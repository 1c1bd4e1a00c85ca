import { CLI_NAME } from '../brand.ts';
import type { AuthStatus } from '../daemon-registry/outputs/sign-ins.ts';
import { plural } from '../plain-number.ts';
import type { SetupStepId } from './setup-steps.ts';

/** How things really stand, whatever the guide remembers. Null where that could not be read. */
export interface SetupFacts {
  service: {
    kind: keyof typeof SERVICE_NAMES | 'unsupported';
    installed: boolean;
    enabled: boolean;
    /** What the owner said when asked whether to turn it on. */
    answer: 'accepted' | 'declined' | null;
  } | null;
  googleAccess: AuthStatus['googleAccess'] | null;
  pagespeedKey: boolean | null;
  dataforseo: boolean | null;
  siteCount: number | null;
  /** Whether there is a passphrase isn't known while the keyring is closed. */
  backup: { enabled: boolean; folder: string | null; hasPassphrase: boolean | null } | null;
}

interface Outcome {
  state: 'pass' | 'missing' | 'optional' | 'not_needed' | 'unknown';
  detail: string;
  /** Does, or tells, the same in a terminal. */
  command: string;
}

export interface ChecklistItem extends Outcome {
  id: 'service' | 'google' | 'pagespeed' | 'dataforseo' | 'site' | 'backup';
  label: string;
  /** The step of the guide that deals with it. */
  step: SetupStepId;
  /** Where in the window it is changed. */
  where: string;
}

export const SERVICE_NAMES = {
  systemd: 'systemd user service',
  launchd: 'LaunchAgents',
  'task-scheduler': 'Task Scheduler tasks',
};

/** What is set up and what is not, in words. */
export function deriveSetupChecklist(facts: SetupFacts): ChecklistItem[] {
  return [
    {
      id: 'service',
      label: 'Background service',
      step: 'service',
      where: 'Settings › Appearance and about',
      ...service(facts.service),
    },
    {
      id: 'google',
      label: 'Google sign-in',
      step: 'google',
      where: 'Settings › Sign-ins and keys',
      ...google(facts.googleAccess),
    },
    {
      id: 'pagespeed',
      label: 'PageSpeed Insights key',
      step: 'keys',
      where: 'Settings › Sign-ins and keys',
      ...pagespeed(facts.pagespeedKey),
    },
    {
      id: 'dataforseo',
      label: 'DataForSEO login',
      step: 'keys',
      where: 'Settings › Paid data and spend limits',
      ...dataforseo(facts.dataforseo),
    },
    {
      id: 'site',
      label: 'First site',
      step: 'site',
      where: 'Portfolio › Add site',
      ...site(facts.siteCount),
    },
    {
      id: 'backup',
      label: 'Nightly backup',
      step: 'backup',
      where: 'Settings › Backups and data',
      ...backup(facts.backup),
    },
  ];
}

function outcome(state: Outcome['state'], detail: string, command: string): Outcome {
  return { state, detail, command: `${CLI_NAME} ${command}` };
}

function service(facts: SetupFacts['service']): Outcome {
  const [status, enable] = ['service status', 'service enable'];
  if (!facts) return outcome('unknown', 'The background service could not be checked.', status);
  const { kind, installed, enabled, answer } = facts;
  if (kind === 'unsupported') {
    const detail = 'The window cannot add a login service here; the app starts the engine when you open it.';
    return outcome('not_needed', detail, status);
  }
  if (installed && enabled) return outcome('pass', `Runs at login (${SERVICE_NAMES[kind]}).`, status);
  if (answer === 'accepted') {
    const detail =
      'Turned on before, but off now (for example after reinstalling the app). Turn it on again so scheduled checks keep running after the app closes.';
    return outcome('missing', detail, enable);
  }
  return outcome(
    'optional',
    'Not set up: after a restart, scheduled checks wait until you open the app.',
    enable,
  );
}

function google(access: SetupFacts['googleAccess']): Outcome {
  const [status, signIn] = ['auth status', 'auth google'];
  if (access === null) return outcome('unknown', 'Google sign-in could not be checked.', status);
  if (access === 'connected') return outcome('pass', 'Search Console and Analytics can be read.', status);
  if (access === 'expired') return outcome('missing', 'Google ended the sign-in: sign in again.', signIn);
  if (access === 'not_connected') {
    const detail = 'Not signed in: Search Console and Analytics data cannot be collected.';
    return outcome('missing', detail, signIn);
  }
  return outcome('unknown', 'The keyring could not be read, so Google sign-in could not be checked.', status);
}

function pagespeed(isSaved: boolean | null): Outcome {
  if (isSaved === null) return outcome('unknown', 'The keyring could not be read.', 'auth status');
  if (isSaved) return outcome('pass', 'Saved.', 'auth status');
  const detail = 'Not saved: Google refuses most speed checks without a key.';
  return outcome('missing', detail, 'auth pagespeed-key set');
}

function dataforseo(isSaved: boolean | null): Outcome {
  const command = 'auth status';
  if (isSaved === null) return outcome('unknown', 'The keyring could not be read.', command);
  return isSaved
    ? outcome('pass', 'Saved. Paid checks stay within your spend limits.', command)
    : outcome('optional', 'Not saved: paid rank and local checks are off.', command);
}

function site(count: number | null): Outcome {
  if (count === null) return outcome('unknown', 'The workspace could not be read.', 'sites list');
  if (count === 0) return outcome('missing', 'No site added yet.', 'sites add');
  return outcome('pass', `${plural(count, 'site')} added.`, 'sites list');
}

function backup(schedule: SetupFacts['backup']): Outcome {
  const command = 'backup schedule';
  const isOn = schedule?.enabled && schedule.folder;
  if (!schedule) return outcome('unknown', 'The backup schedule could not be read.', command);
  if (isOn && schedule.hasPassphrase === null) {
    const detail = 'The keyring could not be read, so the nightly backup could not be checked.';
    return outcome('unknown', detail, command);
  }
  return isOn && schedule.hasPassphrase
    ? outcome('pass', 'An encrypted backup is written to your folder every night.', command)
    : outcome('missing', 'No nightly backup is set up.', command);
}
