/*
 * Supplies what is said about the login service on each platform and builds the terminal command
 * that turns it off. The fixed wording is a table looked up by kind; the undo command is put
 * together per call, as it depends on where the command-line program lies. Both accept only
 * supported kinds, so a caller has to rule out 'unsupported' first. Nothing here runs a command or
 * keeps state.
 */
import type { ServiceStatusDto } from '#bridge/calls/setup-calls.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { powerShellText, shellPath } from '#shared/shell-path.ts';
import { OWN_COMMAND } from '../../own-command.ts';

/**
 * Derived from the status type, so a kind added there fails to compile until the table below has
 * text for it. The last branch of serviceUndoLines gives no such warning: it would treat the new
 * kind as Task Scheduler.
 */
export type ServiceKind = Exclude<ServiceStatusDto['kind'], 'unsupported'>;

interface PlatformText {
  /** What turning it on does. */
  what: string;
  /** The command that turning it on runs. */
  runs?: string;
  /** When the service starts: "Drumel starts when you …" */
  login: string;
  /** What turning it off takes away. */
  turnOff: string;
}

/**
 * Starts in lower case and ends with a full stop because it is spliced in after a comma and closes
 * the sentence.
 */
const KEEPS_GOING =
  'so scheduled checks and the MCP server for your coding agents keep going after you close this window.';

/**
 * Only systemd has `runs`, and its `what` ends in "It runs:" to lead into that command, so the two
 * have to change together.
 */
export const SERVICE_PLATFORM_TEXT: Readonly<Record<ServiceKind, PlatformText>> = {
  systemd: {
    what: `systemd starts the ${PRODUCT_NAME} background service when you log in and runs due collections every morning, ${KEEPS_GOING} It runs:`,
    runs: 'systemctl --user enable --now drumel-serve.service drumel-run-due.timer',
    login: 'log in',
    turnOff:
      'The systemd units are disabled, and the background service they started stops; the app starts its own.',
  },
  launchd: {
    what: `Two LaunchAgents for your account only (no administrator password) start the ${PRODUCT_NAME} background service when you log in and run due collections every morning, ${KEEPS_GOING} macOS may show a "Background Items Added" notice.`,
    login: 'log in',
    turnOff:
      'The two LaunchAgents are unloaded and their files removed, and the background service they started stops; the app starts its own. Turn on writes them again.',
  },
  'task-scheduler': {
    what: `Two scheduled tasks start the ${PRODUCT_NAME} background service when you sign in to Windows and run due collections every morning, ${KEEPS_GOING} They run as you, only while you are signed in, and need no administrator rights.`,
    login: 'sign in to Windows',
    turnOff:
      'The two scheduled tasks are ended and deleted, and the background service they started stops; the app starts its own. Turn on adds them again.',
  },
};

/** Where an install on a Mac usually puts the command-line program. */
const MAC_DEFAULT_CLI = `/Applications/${PRODUCT_NAME}.app/Contents/Resources/bin/${CLI_NAME}`;

/** How to turn the service off in a terminal: a command, and words about it. */
export function serviceUndoLines(
  kind: ServiceKind,
  cliPath: string | null,
): [command: string, words: string] {
  const disable = 'service disable';
  // The path is ignored here and files are not removed: the units are only disabled, as `turnOff`
  // says.
  if (kind === 'systemd') {
    return [
      `${OWN_COMMAND} ${disable}`,
      'or: systemctl --user disable --now drumel-serve.service drumel-run-due.timer',
    ];
  }
  if (kind === 'launchd') {
    // Quoting matters once a path holds spaces or apostrophes; the default path has neither and
    // comes out bare. The same quoted text serves both the disable and the stop command.
    const cli = shellPath(cliPath ?? MAC_DEFAULT_CLI);
    const elsewhere = cliPath ? '' : ` (change the path if ${PRODUCT_NAME}.app is not in Applications)`;
    return [
      `${cli} ${disable} --remove`,
      `Run this in Terminal${elsewhere} to unload the jobs and remove the two LaunchAgent files. To stop a daemon started by the app, quit ${PRODUCT_NAME}, then run \`${cli} stop\`.`,
    ];
  }
  // Completes a sentence after "or" in both results below, hence the lower case.
  const tasks = 'disable the DrumelDaemon-… and DrumelRunDue-… tasks in Task Scheduler.';
  // PowerShell reads a quoted path as a plain string, so `&` is needed to run it. Without a known
  // path the short command is given instead, without `--remove`.
  return cliPath
    ? [`& ${powerShellText(cliPath)} ${disable} --remove`, `Run this in PowerShell, or ${tasks}`]
    : [`${OWN_COMMAND} ${disable}`, `or ${tasks}`];
}
