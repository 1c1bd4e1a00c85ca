import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { BridgeCall, BridgeInput, BridgeResult } from '#bridge/bridge-types.ts';
import type { ResultEnvelope } from '#bridge/transport.ts';
import { PlaybookRepository } from '#engine/playbooks/playbook-repository.ts';
import { openBridge } from '#main/bridge/open-bridge.ts';
import { DaemonConnector } from '#main/connector/daemon-connector.ts';
import type { AppHandlerHost } from '#main/handlers/app-handlers.ts';
import { fileSetupHost } from '#main/setup/setup-host.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { World } from '../world/world.ts';
import { PATIENT } from './patience.ts';
import { temporaryFolder } from './temporary-folder.ts';

export interface AskedBridge {
  /** The data of a call that has to succeed. */
  ask<Name extends BridgeCall>(name: Name, input: BridgeInput<Name>): Promise<BridgeResult<Name>>;
  /** The addresses that were opened on the desktop. */
  opened: string[];
}

/** The window's calls on a world's service, without a window: everything between its bridge object and the socket. */
export async function askBridge(world: World, desktop: Partial<AppHandlerHost> = {}): Promise<AskedBridge> {
  const connector = new DaemonConnector({
    ...{ dataDir: world.dataDir, autoSpawn: false, serviceManager: null },
    ...PATIENT,
  });
  onTestFinished(() => connector.dispose());
  const opened: string[] = [];
  const open = async (target: string) => {
    opened.push(target);
    return '';
  };
  const host: AppHandlerHost = {
    appVersion: '1.0.0',
    openExternal: async (url) => void open(url),
    openPath: open,
    showItemInFolder: open,
    copyText: async () => false,
    takeOpenLink: () => null,
    chooseDirectory: async () => null,
    chooseFile: async () => null,
    previews: null,
    printPdf: null,
    setup: fileSetupHost({
      userDataDir: temporaryFolder(),
      loginService: () => connector.loginService,
      maySwitchService: () => connector.serviceApplies,
      enableService: () => connector.enableBackgroundService(),
      disableService: () => connector.disableBackgroundService(),
    }),
    ...desktop,
  };
  const playbooks = new PlaybookRepository(join(import.meta.dirname, '../../playbooks'));
  const { dispatch } = await openBridge(connector, playbooks, host, () => {});
  return {
    opened,
    async ask(name, input) {
      const answer = (await dispatch(name, input)) as ResultEnvelope<BridgeResult<typeof name>>;
      if (answer.ok) return answer.data;
      throw AppError.fromBody(answer.error);
    },
  };
}
