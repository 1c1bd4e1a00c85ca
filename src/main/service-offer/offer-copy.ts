import type { ServiceManagerKind } from '#engine/daemon/login-service/service-manager.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';

/** The words of a question that can also be answered with "Not now". */
export interface OfferCopy {
  title: string;
  message: string;
  detail: string;
  accept: string;
}

interface PlatformWords {
  message: string;
  /** Who would start the service as well. */
  starter: string;
  /** What turning it on changes on this computer. */
  changes: string;
  accept: string;
  definitions: string;
  signIn: string;
}

const SYSTEMD: PlatformWords = {
  message: `Run the ${PRODUCT_NAME} background service with systemd?`,
  starter: 'systemd would also start it when you log in and run due collections every morning.',
  changes:
    'This runs: systemctl --user enable --now drumel-serve.service drumel-run-due.timer\n' +
    'To keep it running while you are logged out, also run: loginctl enable-linger "$USER"',
  accept: 'Use systemd',
  definitions: 'the systemd user units',
  signIn: 'log in',
};

const WORDS: Record<ServiceManagerKind, PlatformWords> = {
  systemd: SYSTEMD,
  launchd: {
    message: `Start the ${PRODUCT_NAME} background service when you log in?`,
    starter: 'a login item would also start it when you log in and run due collections every morning.',
    changes:
      'This adds two LaunchAgents for your account only (no administrator password). macOS may show a "Background Items Added" notice; you can review it in System Settings > General > Login Items.',
    accept: 'Start at login',
    definitions: 'the two LaunchAgents',
    signIn: 'log in',
  },
  'task-scheduler': {
    message: `Start the ${PRODUCT_NAME} background service when you sign in?`,
    starter:
      'two scheduled tasks would also start it when you sign in to Windows and run due collections every morning.',
    changes:
      'The tasks run as you, only while you are signed in, and need no administrator rights. You can see them in Task Scheduler.',
    accept: 'Start at sign-in',
    definitions: 'the two scheduled tasks',
    signIn: 'sign in',
  },
  unsupported: SYSTEMD,
};

export function serviceOfferCopy(kind: ServiceManagerKind): OfferCopy {
  const { message, starter, changes, accept } = WORDS[kind];
  return {
    title: `Keep ${PRODUCT_NAME} running in the background?`,
    message,
    detail: [
      `${PRODUCT_NAME}'s background service keeps scheduled collection and the MCP server for your coding agents running after you close this window. It is already doing that now; ${starter}`,
      changes,
      `You will only be asked once. Change it later with \`${CLI_NAME} service enable\` or \`${CLI_NAME} service disable\`.`,
    ].join('\n\n'),
    accept,
  };
}

/** For an owner who said yes before, and whose login service is gone since. */
export function serviceOfferAgainCopy(kind: ServiceManagerKind): OfferCopy {
  const { definitions, signIn, accept } = WORDS[kind];
  return {
    title: `Turn the ${PRODUCT_NAME} background service back on?`,
    message: `${PRODUCT_NAME} no longer starts its background service when you ${signIn}.`,
    detail: [
      `You turned this on before, but ${definitions} are not set up now, for example after reinstalling ${PRODUCT_NAME} or after \`${CLI_NAME} service disable\` in a terminal. Your data and settings are kept.`,
      'Until it is back on, scheduled checks and the MCP server for your coding agents wait after each restart until you open the app.',
      `If you choose Not now, you will not be asked again. Change it later in Settings › Appearance and about, or with \`${CLI_NAME} service enable\`.`,
    ].join('\n\n'),
    accept,
  };
}
