import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { type CommandRunner, commandOutput } from '#engine/daemon/login-service/command-runner.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { NotifierState } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import {
  asMarkup,
  type DesktopNotification,
  type Notifier,
  notShown,
  notSupported,
  SHOW_WITHIN_MS,
  type ShownNotification,
} from './notifier.ts';

const SERVICE = 'org.freedesktop.Notifications';
const BUS = ['org.freedesktop.DBus', '/org/freedesktop/DBus', 'org.freedesktop.DBus'];
const LOOK_WITHIN_MS = 5_000;

type Problem = 'no_session_bus' | 'no_notification_service' | 'other_user' | 'unsupported';

/** Notifications through the desktop's own service on the session bus. */
export class LinuxNotifier implements Notifier {
  readonly #run: CommandRunner;
  readonly #clicks = new Map<number, () => void>();
  #monitor: ChildProcess | null = null;

  constructor(run: CommandRunner) {
    this.#run = run;
  }

  async state(): Promise<NotifierState> {
    const problem = await this.#problem();
    // To the owner, a service that belongs to somebody else is none.
    return problem === 'other_user' ? 'no_notification_service' : (problem ?? 'available');
  }

  async show({ title, body }: DesktopNotification, onClick: () => void): Promise<ShownNotification> {
    const problem = await this.#problem();
    if (problem) return notSupported(problem);
    this.#watchClicks();
    const result = await this.#busctl(
      SHOW_WITHIN_MS,
      SERVICE,
      '/org/freedesktop/Notifications',
      SERVICE,
      'Notify',
      'susssasa{sv}i',
      PRODUCT_NAME,
      // Takes the place of no earlier notification, and has no picture.
      '0',
      '',
      title,
      asMarkup(body),
      // Desktops run the action of this name when the notification itself is clicked.
      ...['2', 'default', 'Open'],
      // No hints, and the desktop's own time on the screen.
      ...['0', '-1'],
    );
    const id = /^u (\d+)/.exec(result.stdout)?.[1];
    if (result.code !== 0 || id === undefined) {
      this.#forget(-1);
      return notShown(commandOutput(result) || 'no answer');
    }
    this.#clicks.set(Number(id), onClick);
    return { outcome: 'sent', reason: null, allowed: null, shownAs: PRODUCT_NAME };
  }

  stop(): void {
    this.#clicks.clear();
    this.#forget(-1);
  }

  async #problem(): Promise<Problem | null> {
    const owner = () => this.#busctl(LOOK_WITHIN_MS, ...BUS, 'GetConnectionUnixUser', 's', SERVICE);
    let found = await owner();
    if (found.spawnError) return 'unsupported';
    if (/Failed to (set bus address|connect)/.test(found.stderr)) return 'no_session_bus';
    if (found.code !== 0) {
      // Some desktops start the service only once it is needed.
      await this.#busctl(LOOK_WITHIN_MS, ...BUS, 'StartServiceByName', 'su', SERVICE, '0');
      found = await owner();
    }
    if (found.code !== 0) return 'no_notification_service';
    return found.stdout.trim() === `u ${process.getuid!()}` ? null : 'other_user';
  }

  #busctl(timeoutMs: number, ...call: string[]) {
    // A text that begins with a dash is no option.
    return this.#run('busctl', ['--user', '--', 'call', ...call], timeoutMs);
  }

  /** Desktops tell of a click on the bus, some of them only to a connection that closed right after its call. */
  #watchClicks(): void {
    if (this.#monitor) return;
    const signals = `--match=type='signal',interface='${SERVICE}'`;
    const monitor = spawn('busctl', ['--user', '--json=short', signals, 'monitor'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    this.#monitor = monitor;
    const end = () => {
      if (this.#monitor === monitor) this.#monitor = null;
    };
    monitor.on('error', end);
    monitor.on('exit', end);
    // The service's end need not wait for it.
    monitor.unref();
    createInterface(monitor.stdout).on('line', (line) => this.#hear(line));
  }

  #hear(line: string): void {
    const signal = /"member":"(\w+)","payload":\{"type":"u[su]","data":\[(\d+)/.exec(line);
    if (!signal) return;
    const id = Number(signal[2]);
    if (signal[1] === 'ActionInvoked') this.#clicks.get(id)?.();
    if (signal[1] === 'ActionInvoked' || signal[1] === 'NotificationClosed') this.#forget(id);
  }

  #forget(id: number): void {
    this.#clicks.delete(id);
    if (this.#clicks.size > 0) return;
    this.#monitor?.kill();
    this.#monitor = null;
  }
}
