/*
 * Picks the notifier by the platform of the running process and gives it the default command
 * runner; whatever is neither Windows nor macOS gets the Linux one.
 */
import { defaultCommandRunner } from '#engine/daemon/login-service/command-runner.ts';
import { LinuxNotifier } from './linux-notifier.ts';
import { MacNotifier } from './mac-notifier.ts';
import type { Notifier } from './notifier.ts';
import { WindowsNotifier } from './windows-notifier.ts';

export function systemNotifier(): Notifier {
  switch (process.platform) {
    case 'win32':
      return new WindowsNotifier(defaultCommandRunner);
    case 'darwin':
      return new MacNotifier(defaultCommandRunner);
    default:
      return new LinuxNotifier(defaultCommandRunner);
  }
}
