/*
 * Checks what `startByLoginService` answers, and whether it rewrites the definitions, for a
 * systemd whose start command succeeds in each case. A stub manager reports one fixed unit state
 * and records the program of each `enable` call, so the outcome depends only on that state and on
 * `isOutdated`.
 */
import { expect, test } from 'vitest';
import { startByLoginService } from './login-service-switch.ts';
import type { ServiceManager } from './service-manager.ts';
import { unitsReport } from './systemd-units-report.ts';
import { UnsupportedServiceManager } from './unsupported-service-manager.ts';

/** A systemd whose service is in such a state once it was told to start it. */
async function systemd([activeState, subState]: readonly [string, string], isOutdated: boolean) {
  const enabled: string[][] = [];
  const serve = { unit: 'drumel-serve.service', loadState: 'loaded', unitFileState: 'enabled' };
  const details = unitsReport([{ ...serve, activeState, subState, fragmentPath: null }], null);
  const unsupported = new UnsupportedServiceManager('');
  // The report is built before the stub replaces `status` below, so this still calls the original
  // method.
  const status = { ...(await unsupported.status()), active: details.active, details };
  const manager: ServiceManager = Object.assign(unsupported, {
    kind: 'systemd' as const,
    // systemd answers 0 even when it skips a service whose condition isn't met, so the state has
    // to tell the cases apart.
    start: async () => ({ code: 0, stdout: '', stderr: '' }),
    status: async () => status,
    isOutdated: () => isOutdated,
    enable: async ({ program }: { program: { argv: string[] } }) => {
      enabled.push(program.argv);
      return { ok: true, steps: [], error: null, wroteUnitFiles: [] };
    },
  });
  return { manager, enabled };
}

/**
 * Absolute paths, as `loginServiceProgram` would otherwise return an empty `argv` and nothing
 * would be rewritten.
 */
const HERE = ['/here/node', '/here/cli.js'] as const;
const settings = { unitCliCommand: null, runtimeExecutable: HERE[0], cliEntryPath: HERE[1] };

test.each([
  ['runs, from another checkout', ['active', 'running'], true, { isAwaited: true, names: [] }],
  ['is left alone, as its program is gone', ['inactive', 'dead'], true, { isAwaited: true, names: [HERE] }],
  ['fails, as its program is gone', ['activating', 'auto-restart'], true, { isAwaited: true, names: [HERE] }],
  ['failed, and is tried again', ['activating', 'auto-restart'], false, { isAwaited: true, names: [] }],
  ['is left alone', ['inactive', 'dead'], false, { isAwaited: false, names: [] }],
] as const)('a login service that %s', async (_what, state, isOutdated, { isAwaited, names }) => {
  const { manager, enabled } = await systemd(state, isOutdated);
  expect(await startByLoginService(manager, settings)).toBe(isAwaited);
  expect(enabled).toEqual(names);
});
