import type { BridgeHandlers } from '#bridge/bridge-types.ts';
import type { PlaybookRepository } from '#engine/playbooks/playbook-repository.ts';
import type { PdfPrinter } from '#engine/reports/window-pdf-printer.ts';
import type { DaemonConnector } from '../connector/daemon-connector.ts';
import type { PreviewWindowManager } from '../previews/preview-window-manager.ts';
import type { SetupHost } from '../setup/setup-host.ts';
import { agentConnectionHandlers } from './agent-connection.ts';
import { agentTokenHandlers } from './agent-tokens.ts';
import { appHandlers } from './app.ts';
import { backupHandlers } from './backups.ts';
import { directoryHandlers } from './directories.ts';
import { evidenceHandlers } from './evidence.ts';
import { factHandlers } from './facts.ts';
import { forwardedHandlers } from './forwarded-handlers.ts';
import { freeRunHandlers } from './free-runs.ts';
import { googleHandlers } from './google.ts';
import { inboxHandlers } from './inbox.ts';
import { jobHandlers } from './jobs.ts';
import { leadHandlers } from './leads.ts';
import { legacyImportHandlers } from './legacy-import.ts';
import { liveCheckHandlers } from './live-checks.ts';
import { locationHandlers } from './locations.ts';
import { paidRunHandlers } from './paid-runs.ts';
import { playbookHandlers } from './playbooks.ts';
import { portfolioHandlers } from './portfolio.ts';
import { previewHandlers } from './previews.ts';
import { prospectHandlers } from './prospects.ts';
import { recoveryHandlers } from './recovery.ts';
import { releaseHandlers } from './releases.ts';
import { reportHandlers } from './reports.ts';
import { secretHandlers } from './secrets.ts';
import { settingsHandlers } from './settings.ts';
import { setupHandlers } from './setup.ts';
import { siteLensHandlers } from './site-lenses.ts';
import { siteHandlers } from './sites.ts';
import { workOrderHandlers } from './work-orders.ts';

export type AppHandlers = BridgeHandlers;
export type Daemon = Pick<
  DaemonConnector,
  'call' | 'getConnectionInfo' | 'setRestoring' | 'ensureConnected' | 'restartService'
>;

/** What the handlers ask of the desktop. */
export interface AppHandlerHost {
  appVersion: string;
  openExternal(url: string): Promise<void>;
  /** Answers what went wrong, or an empty text. */
  openPath(path: string): Promise<string>;
  /** Shows a file in the system's file manager. Answers as `openPath` does. */
  showItemInFolder(path: string): Promise<string>;
  /** Answers whether the text is on the clipboard. */
  copyText(text: string): Promise<boolean>;
  /** Hands over, once, the place that a link from outside asked for. */
  takeOpenLink(): string | null;
  chooseDirectory(title?: string, defaultPath?: string): Promise<string | null>;
  chooseFile(title?: string, extensions?: string[]): Promise<string | null>;
  setup: SetupHost;
  /** Null where there are no windows. */
  previews: PreviewWindowManager | null;
  /** Null where there are no windows. */
  printPdf: PdfPrinter | null;
}

/** One handler for each call of the contract. */
export function createAppHandlers(
  daemon: Daemon,
  playbooks: PlaybookRepository,
  host: AppHandlerHost,
): AppHandlers {
  return {
    ...forwardedHandlers(daemon),
    ...appHandlers(daemon, host),
    ...jobHandlers(daemon),
    ...inboxHandlers(daemon),
    ...portfolioHandlers(daemon),
    ...siteHandlers(daemon),
    ...siteLensHandlers(daemon),
    ...factHandlers(daemon),
    ...locationHandlers(daemon),
    ...directoryHandlers(daemon),
    ...leadHandlers(daemon),
    ...freeRunHandlers(daemon),
    ...paidRunHandlers(daemon),
    ...prospectHandlers(daemon),
    ...releaseHandlers(daemon),
    ...workOrderHandlers(daemon),
    ...liveCheckHandlers(daemon),
    ...evidenceHandlers(daemon),
    ...settingsHandlers(daemon),
    ...secretHandlers(daemon),
    ...googleHandlers(daemon, host),
    ...agentTokenHandlers(daemon),
    ...agentConnectionHandlers(daemon),
    ...playbookHandlers(daemon, playbooks),
    ...setupHandlers(host.setup),
    ...backupHandlers(daemon),
    ...legacyImportHandlers(daemon),
    ...recoveryHandlers(daemon, host),
    ...previewHandlers(host),
    ...reportHandlers(daemon, host),
  };
}
