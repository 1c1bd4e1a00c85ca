import { type CommandResult, describeCommandFailure } from './command-runner.ts';
import type { ServiceChangeResult } from './service-manager.ts';

/** Ends a change: its message becomes the result's error. */
export class ServiceChangeError extends Error {
  override readonly name = 'ServiceChangeError';
}

/** What a change has done so far. */
export type ServiceChange = Pick<ServiceChangeResult, 'steps' | 'wroteUnitFiles'>;

/** Makes a change step by step, up to its end or the first step that fails. Failures of the file system are thrown. */
export async function changeService(
  make: (change: ServiceChange) => Promise<void>,
): Promise<ServiceChangeResult> {
  const change: ServiceChange = { steps: [], wroteUnitFiles: [] };
  try {
    await make(change);
    return { ok: true, error: null, ...change };
  } catch (error) {
    if (!(error instanceof ServiceChangeError)) throw error;
    return { ok: false, error: error.message, ...change };
  }
}

export function requireSuccess(tool: string, what: string, result: CommandResult): void {
  if (result.code !== 0) throw new ServiceChangeError(describeCommandFailure(tool, what, result));
}
