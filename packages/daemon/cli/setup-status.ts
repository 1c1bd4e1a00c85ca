/*
 * Prints the setup checklist of a workspace. Whether the login service is installed and enabled is
 * found out in this process, while everything else is asked of the running service in three calls
 * over one connection. `deriveSetupChecklist` makes one list of items from both. A service that
 * doesn't answer the first ping fails the whole command.
 */
import { join } from 'node:path';
import type { DaemonTarget } from '#engine/daemon/await-daemon.ts';
import { isDefaultDataDir } from '#engine/daemon/log-paths.ts';
import { readOfferAnswer, SERVICE_PREFS_FILENAME } from '#engine/daemon/login-service/offer-answer.ts';
import { ownUserData } from '#engine/install/user-data.ts';
import type { DaemonClient } from '#engine/socket/daemon-client.ts';
import { type ChecklistItem, deriveSetupChecklist, type SetupFacts } from '#shared/setup/setup-checklist.ts';
import { columns } from './columns.ts';
import { command } from './command.ts';
import { loginService } from './login-service.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

const STATES: Record<ChecklistItem['state'], string> = {
  pass: 'done',
  not_needed: 'not needed',
  missing: 'missing',
  optional: 'optional',
  unknown: 'unknown',
};

/** The same list as in the window's setup guide. */
export default command({
  options: { ...jsonOption, ...workspaceOptions },
  async run(values) {
    const target = targetOf(values);
    const service = await loginServiceFacts(target);
    const items = await withService(target, async (client) =>
      deriveSetupChecklist({ service, ...(await workspaceFacts(client)) }),
    );
    printAnswer(items, values, inWords);
  },
});

/**
 * Each call catches its own failure, because a single rejection would otherwise discard the other
 * two answers. What couldn't be read becomes null, which is kept apart from false: not known, as
 * opposed to not set up.
 */
async function workspaceFacts(client: DaemonClient): Promise<Omit<SetupFacts, 'service'>> {
  const [auth, list, backup] = await Promise.all([
    client.call('auth.status').catch(() => null),
    client.call('sites.list').catch(() => null),
    client.call('backup.schedule').catch(() => null),
  ]);
  // Also false when `auth.status` itself failed. What depends on the keyring is then given as
  // null, even though the service did answer something.
  const isKeyringOpen = auth !== null && auth.keyringError === null;
  return {
    googleAccess: auth?.googleAccess ?? null,
    pagespeedKey: auth?.pagespeedKey === 'set' ? true : auth?.pagespeedKey === 'not_set' ? false : null,
    dataforseo: isKeyringOpen ? auth.dfsConfigured : null,
    siteCount: list?.sites.length ?? null,
    backup: backup && { ...backup.settings, hasPassphrase: isKeyringOpen ? backup.hasPassphrase : null },
  };
}

/** A login service runs only the user's own workspace. */
async function loginServiceFacts({ dataDir, socketPath }: DaemonTarget): Promise<SetupFacts['service']> {
  const none = { kind: 'unsupported', installed: false, enabled: false, answer: null } as const;
  // Decided before the login service's manager is asked anything, so a command about another
  // workspace or socket doesn't show this user's own login service.
  if (socketPath !== undefined || !isDefaultDataDir(dataDir)) return none;
  const manager = loginService();
  const { available, installed, enabled } = await manager.status();
  if (!available) return none;
  const answer = readOfferAnswer(join(ownUserData(), SERVICE_PREFS_FILENAME));
  return { kind: manager.kind, installed, enabled, answer };
}

function inWords(items: ChecklistItem[]): string {
  return columns(
    items.flatMap(({ state, label, detail, command }) => {
      // An open item takes a second row, whose two empty cells put its command below the detail.
      const isReady = state === 'pass' || state === 'not_needed';
      return [[STATES[state], label, detail], ...(isReady ? [] : [['', '', `\`${command}\``]])];
    }),
  );
}
