/*
 * Shows notifications by running a PowerShell script that takes a JSON request as input and prints
 * a JSON answer. Both `state()` and `show()` go through `#ask` and then judge in the same order:
 * whether the program started, whether it answered, and what the exit code and the setting say.
 * Nothing is kept between calls, and `show()` takes no click handler, so `stop()` has nothing to
 * end.
 */
import {
  WINDOWS_NOTIFICATION_EXIT,
  WINDOWS_NOTIFICATION_SCRIPT,
  type WindowsNotificationAnswer,
  type WindowsNotificationRequest,
} from '#engine/alerts/windows-notification.ts';
import {
  type CommandResult,
  type CommandRunner,
  commandOutput,
} from '#engine/daemon/login-service/command-runner.ts';
import { asciiJson } from '#shared/ascii-json.ts';
import { APP_ID, PRODUCT_NAME } from '#shared/brand.ts';
import type { NotifierState } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import { parseJson } from '#shared/parse-json.ts';
import {
  type DesktopNotification,
  type Notifier,
  notShown,
  notSupported,
  SHOW_WITHIN_MS,
  type ShownNotification,
} from './notifier.ts';

/** Notifications through Windows PowerShell, the one program on every system that can show them. */
export class WindowsNotifier implements Notifier {
  readonly #run: CommandRunner;

  constructor(run: CommandRunner) {
    this.#run = run;
  }

  async state(): Promise<NotifierState> {
    const { result, answer } = await this.#ask({ probe: true, title: '', body: '' });
    if (result.spawnError) return 'unsupported';
    if (!answer || result.code !== WINDOWS_NOTIFICATION_EXIT.done) return 'unknown';
    // An empty setting is one that the script answered without being able to tell, unlike
    // `unknown`, where there is no usable answer.
    if (answer.setting === '') return 'unconfirmed';
    return answer.setting === 'Enabled' ? 'available' : 'turned_off';
  }

  async show(notification: DesktopNotification): Promise<ShownNotification> {
    const { result, answer } = await this.#ask(notification);
    if (result.spawnError) return notSupported('no_powershell');
    if (!answer) return notShown(commandOutput(result) || 'no answer');
    const shownAs = answer.app === 'own' ? PRODUCT_NAME : 'Windows PowerShell';
    // A system that has never shown one before may know its setting only afterwards.
    const setting = answer.after || answer.setting;
    // Either sign is enough: with an empty `setting` and "DisabledForUser" in `after`, the outcome
    // is `turned_off` even if the script ended well. This must come before the check for `done`,
    // which would tell a `turnedOff` exit as a failure.
    if (result.code === WINDOWS_NOTIFICATION_EXIT.turnedOff || (setting !== '' && setting !== 'Enabled')) {
      return { outcome: 'turned_off', reason: setting, allowed: false, shownAs };
    }
    if (result.code !== WINDOWS_NOTIFICATION_EXIT.done) return notShown(answer.error || 'no answer');
    return setting === ''
      ? { outcome: 'sent', reason: 'setting_unreadable', allowed: null, shownAs }
      : { outcome: 'sent', reason: null, allowed: true, shownAs };
  }

  stop(): void {}

  async #ask(
    notification: WindowsNotificationRequest,
  ): Promise<{ result: CommandResult; answer: WindowsNotificationAnswer | null }> {
    const request = { appId: APP_ID, shortcut: `${PRODUCT_NAME}.lnk`, ...notification };
    // `-EncodedCommand` expects base64 of UTF-16LE text, which also spares the script any quoting
    // on the command line.
    const script = Buffer.from(WINDOWS_NOTIFICATION_SCRIPT, 'utf16le').toString('base64');
    const args = ['-NoProfile', '-NonInteractive', '-EncodedCommand', script];
    // The texts travel as input and not within the script, so they are never parsed as PowerShell.
    // Keeping to ASCII means that the console's code page can't change them.
    const result = await this.#run('powershell.exe', args, SHOW_WITHIN_MS, asciiJson(request));
    // Empty output, as from a script that broke, ends as a null answer, and `show()` then takes
    // its reason from the command's own output.
    const answer = parseJson(result.stdout) as WindowsNotificationAnswer | undefined;
    return { result, answer: answer ?? null };
  }
}
