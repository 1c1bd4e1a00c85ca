/*
 * Answers requests with the reason given to the constructor, in the result shape each caller
 * expects, and leaves the system untouched. Failures are returned as values and not thrown, so
 * callers need no special case for this manager.
 */
import type { CommandResult } from './command-runner.ts';
import {
  type ServiceChangeResult,
  type ServiceManager,
  type ServiceStatusReport,
  unavailableStatus,
} from './service-manager.ts';

/** Stands where no login service applies, and says why. */
export class UnsupportedServiceManager implements ServiceManager {
  readonly kind = 'unsupported';
  readonly displayName = 'background service';
  readonly toolName = 'the system';
  readonly serveName = '';
  readonly launchedBy = null;
  readonly startCommandText = '';
  readonly supported = false;
  readonly #reason: string;

  constructor(reason: string) {
    this.#reason = reason;
  }

  async status(): Promise<ServiceStatusReport> {
    return unavailableStatus(this.kind, this.#reason);
  }

  async enable(): Promise<ServiceChangeResult> {
    // No step and no written file is listed, as nothing was tried; `disable` gives the same
    // answer.
    return { ok: false, steps: [], error: this.#reason, wroteUnitFiles: [] };
  }

  disable(): Promise<ServiceChangeResult> {
    return this.enable();
  }

  async start(): Promise<CommandResult> {
    // Looks like a command that ran and failed, so the reason reaches callers where they would
    // read an error output.
    return { code: 1, stdout: '', stderr: this.#reason };
  }

  stop(): Promise<CommandResult> {
    return this.start();
  }

  enableHints(): string[] {
    return [];
  }
}
