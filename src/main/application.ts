import { once } from 'node:events';
import { join } from 'node:path';
import { setImmediate as afterThis } from 'node:timers/promises';
import { isAppTarget } from '#bridge/app-target.ts';
import { EVENT_CHANNEL, type ResultEnvelope } from '#bridge/transport.ts';
import { APP_ROOT } from '#engine/install/app-root.ts';
import { PlaybookRepository } from '#engine/playbooks/playbook-repository.ts';
import { createWindowPdfPrinter } from '#engine/reports/window-pdf-printer.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { ShellSettings } from '#shell/settings.ts';
import { showNotice } from '#shell/system/dialogs.ts';
import { saveDownload } from '#shell/system/save-download.ts';
import type { Sender } from '#shell/window/bridge.ts';
import type { Download } from '#shell/window/downloads.ts';
import { openWindow } from '#shell/window/open-window.ts';
import type { ShellWindow } from '#shell/window/shell-window.ts';
import { AppLinkRouter } from './app-links/app-link-router.ts';
import { type Bridge, openBridge } from './bridge/open-bridge.ts';
import { isTrustedSender } from './bridge/sender-trust.ts';
import type { DaemonConnectorOptions } from './connector/connector-settings.ts';
import { DaemonConnector } from './connector/daemon-connector.ts';
import { desktopHost } from './desktop-host.ts';
import { PreviewWindowManager } from './previews/preview-window-manager.ts';
import { offerBackgroundServiceOnce } from './service-offer/offer-background-service-once.ts';
import { fileSetupHost } from './setup/setup-host.ts';
import { mainWindowOptions } from './window/main-window.ts';

export interface ApplicationOptions {
  shell: ShellSettings;
  connector: DaemonConnectorOptions;
  playbooksDir?: string | null | undefined;
  devServerUrl?: string | undefined;
  /** Brings the window's files and the service's program up to date, while the browser starts. */
  prepare?: (() => Promise<unknown>) | undefined;
}

const RENDERER_ROOT = join(APP_ROOT, 'dist/renderer');
const LEAST_LIFE_MS = 5000;

/** The running application: its windows, and the one link to the background service. */
export class Application {
  readonly connector: DaemonConnector;
  readonly #options: ApplicationOptions;
  readonly #links = new AppLinkRouter(() => void this.#announceLink());
  readonly #windows = new Set<ShellWindow>();
  readonly #previews: PreviewWindowManager;
  readonly #ended = Promise.withResolvers<void>();
  #prepared: Promise<unknown> = Promise.resolve();
  #mainWindow: ShellWindow | null = null;
  #opening: Promise<ShellWindow> | null = null;
  #isStarted = false;
  #bridge: Promise<Bridge> | null = null;
  /** Why there is no window that should be there. */
  #failure: Error | null = null;

  constructor(options: ApplicationOptions) {
    this.#options = options;
    this.connector = new DaemonConnector(options.connector);
    this.#previews = new PreviewWindowManager(options.shell, (window) => this.keepOpenFor(window));
    // Whoever waits for the end hears of a failure; nobody has to.
    this.ended.catch(() => {});
    this.connector.onConnectionChange((connected) => this.#links.setDaemonReady(connected));
    this.connector.onEvent(({ type, target }) => {
      if (type === 'open' && isAppTarget(target)) void this.comeForward();
    });
  }

  /** Settles once every window has closed, and fails when that was no person's doing. The service goes on running. */
  get ended(): Promise<void> {
    return this.#ended.promise;
  }

  /** Opens the window, which doesn't wait for the service. */
  async start(args: readonly string[]): Promise<ShellWindow> {
    this.#links.accept(args);
    // The browser takes longest, so it is started first.
    this.#prepared = afterThis().then(this.#options.prepare);
    const connected = this.connect().catch(() => false);
    const window = await this.openMainWindow();
    // Bringing all up to date can take minutes. Whoever closes the window meanwhile doesn't want to wait for the rest.
    await Promise.race([this.#prepared, this.ended]);
    this.#isStarted = true;
    // Whether or not a service answers: this is about who starts the next one.
    connected.then(() => offerBackgroundServiceOnce(this.connector, this.#options.shell, window));
    return window;
  }

  /** Whether a service is connected, after starting one where none answers. */
  async connect(): Promise<boolean> {
    await this.#prepared;
    return this.connector.ensureConnected();
  }

  /** What a later launch asks of the one that runs. */
  launchedAgain(args: readonly string[]): void {
    this.#links.accept(args);
    void this.comeForward();
  }

  /** The main window, opened where there is none: it may have closed before the application's other windows. */
  openMainWindow(): Promise<ShellWindow> {
    if (this.#mainWindow?.isOpen) return Promise.resolve(this.#mainWindow);
    this.#opening ??= this.#openNewWindow().finally(() => {
      this.#opening = null;
    });
    return this.#opening;
  }

  async comeForward(): Promise<void> {
    try {
      const window = await this.openMainWindow();
      await window.bringToFront();
    } catch (error) {
      // Whoever starts the application hears of it, and may still need the link to the service.
      if (!this.#isStarted) return;
      console.error('[drumel] The window could not be shown:', plainErrorMessage(error));
      this.#failure = error as Error;
      this.#endWithoutWindows();
    }
  }

  /** The application lasts as long as any of its windows. */
  keepOpenFor(window: ShellWindow): void {
    this.#windows.add(window);
    window.once('closed', () => {
      this.#windows.delete(window);
      this.#endWithoutWindows();
    });
  }

  /** Lets go of all that would outlive the application. The service goes on running. */
  dispose(): void {
    this.#previews.disposeAll();
    this.connector.dispose();
  }

  async #openNewWindow(): Promise<ShellWindow> {
    // The last one may still be closing, and its browser writing down what it keeps.
    if (this.#mainWindow) await once(this.#mainWindow, 'closed');
    const { shell, devServerUrl } = this.#options;
    const opening = openWindow(
      shell,
      mainWindowOptions({
        rendererRoot: RENDERER_ROOT,
        prepared: this.#prepared,
        devServerUrl,
        fetchFavicon: (siteUid) => this.connector.fetchFavicon(siteUid),
        onCall: (_channel, message, sender) => this.#answer(message, sender),
        onDownload: (download) => this.#save(download),
      }),
    );
    this.#bridge ??= afterThis().then(() => this.#openBridge());
    const window = await opening;
    this.#mainWindow = window;
    this.#failure = null;
    window.on('loaded', () => this.#links.setWindowReady(true));
    const opened = performance.now();
    window.once('closed', (how) => {
      this.#mainWindow = null;
      this.#links.setWindowReady(false);
      if (how === 'closed') return;
      this.#failure = new Error('The browser that shows the window ended unexpectedly.');
      console.error(`[drumel] ${this.#failure.message}`);
      // One that ends as soon as it stands would do so for ever.
      if (performance.now() - opened > LEAST_LIFE_MS) void this.comeForward();
    });
    // Last, so that a window that takes this one's place is already on its way.
    this.keepOpenFor(window);
    return window;
  }

  async #save(download: Download): Promise<void> {
    try {
      await saveDownload(download);
    } catch (error) {
      const message = `${download.name} could not be saved in your downloads folder.`;
      await showNotice(this.#options.shell, {
        title: 'Download',
        message,
        detail: plainErrorMessage(error),
      }).catch(() => console.error(`[drumel] ${message}`));
    }
  }

  #openBridge(): Promise<Bridge> {
    const { playbooksDir, shell, connector } = this.#options;
    const setup = fileSetupHost({
      userDataDir: shell.folder,
      loginService: () => this.connector.loginService,
      maySwitchService: () => this.connector.serviceApplies,
      enableService: () => this.connector.enableBackgroundService(),
      disableService: () => this.connector.disableBackgroundService(),
      cliPath: connector.installed?.cliCommand,
    });
    const host = desktopHost(
      () => this.#mainWindow,
      () => this.#links.take(),
      setup,
      this.#previews,
      createWindowPdfPrinter(shell),
    );
    return openBridge(
      this.connector,
      new PlaybookRepository(playbooksDir ?? join(APP_ROOT, 'playbooks')),
      host,
      (message) => this.#mainWindow?.send(EVENT_CHANNEL, message),
    );
  }

  async #answer(message: unknown, sender: Sender): Promise<ResultEnvelope<unknown>> {
    if (!isTrustedSender(sender, this.#mainWindow?.id, this.#options.devServerUrl)) {
      return new AppError(
        'forbidden',
        'IPC calls are only accepted from the primary application window.',
      ).toEnvelope();
    }
    const { name, input } = (message ?? {}) as { name?: unknown; input?: unknown };
    const { dispatch } = await this.#bridge!;
    return dispatch(name, input);
  }

  async #announceLink(): Promise<void> {
    const { emit } = await this.#bridge!;
    emit('app.openLink', {});
    await this.comeForward();
  }

  #endWithoutWindows(): void {
    if (this.#windows.size > 0 || this.#opening) return;
    this.dispose();
    if (this.#failure) this.#ended.reject(this.#failure);
    else this.#ended.resolve();
  }
}
