import { type CommandRunner, commandOutput } from '#engine/daemon/login-service/command-runner.ts';
import type { NotifierState } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import {
  type DesktopNotification,
  type Notifier,
  notShown,
  notSupported,
  SHOW_WITHIN_MS,
  type ShownNotification,
} from './notifier.ts';

/** The texts come as arguments, so that nothing in them is read as a command. */
const SCRIPT = [
  'on run texts',
  'display notification (item 2 of texts) with title (item 1 of texts)',
  'end run',
].flatMap((line) => ['-e', line]);

/** Notifications through the system's script runner, which tells neither of clicks nor of what is allowed. */
export class MacNotifier implements Notifier {
  readonly #run: CommandRunner;

  constructor(run: CommandRunner) {
    this.#run = run;
  }

  async state(): Promise<NotifierState> {
    return 'unknown';
  }

  async show({ title, body }: DesktopNotification): Promise<ShownNotification> {
    const result = await this.#run('osascript', [...SCRIPT, '--', title, body], SHOW_WITHIN_MS);
    if (result.spawnError) return notSupported('no_osascript');
    if (result.code !== 0) return notShown(commandOutput(result) || 'no answer');
    return { outcome: 'sent', reason: null, allowed: null, shownAs: 'Script Editor' };
  }

  stop(): void {}
}
