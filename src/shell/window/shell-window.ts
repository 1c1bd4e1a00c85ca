import { EventEmitter, once } from 'node:events';
import { join } from 'node:path';
import type { Browser } from '#engine/browser/browser.ts';
import type { Session } from '#engine/browser/connection.ts';
import type { CommandResult } from '#engine/browser/protocol.ts';
import type { Page } from '../browser/first-page.ts';
import { type GuestClient, guestClient } from '../browser/guest-client.ts';
import { Bridge, type BridgeOptions, type Sender } from './bridge.ts';
import { handDownloads, type TakeDownload } from './downloads.ts';
import { filterRequests } from './filter-requests.ts';
import { guardPage, type PageNews } from './guard-page.ts';
import { Scheme, type Serve } from './scheme.ts';

export interface Size {
  width: number;
  height: number;
}

/**
 * Where the page comes from: the application itself, which answers every request of the address's scheme, or
 * the address's own local server, of which `allows` lets requests through. Nothing else is ever reached.
 */
export type PageSource = { serve: Serve } | { allows: (address: string) => boolean };

export interface WindowOptions {
  /** Stands in the title bar until the page has a title. */
  title: string;
  /** A CSS colour for the time before the page paints. */
  background: string;
  size: Size;
  minSize: Size;
  address: string;
  /** The page opens once this is done. Until then the title and the background stand alone. */
  ready?: Promise<unknown> | undefined;
  source: PageSource;
  bridge?: BridgeOptions;
  /** Takes the files that the page offers for download. Without it, they are refused. */
  onDownload?: TakeDownload;
  /** Forgets what the page stored once the window has closed. */
  passing?: boolean;
  /** For a passing window: what the page stores never reaches the disk, and nothing it loads is kept for later. */
  inMemory?: boolean;
}

/** A value in the page. Objects stay there and are named by an id. */
export type RemoteObject = CommandResult<'Runtime.callFunctionOn'>['result'];

interface WindowEvents {
  /** The page has loaded, for the first time or again. */
  loaded: [];
  /** The window has come to the front, with the keyboard. */
  focused: [];
  /** The page's process has died. The page is loading anew. */
  crashed: [];
  /** Closed by a person or by `close`; `lost` when the browser or its page died for good. The last event. */
  closed: [how: 'closed' | 'lost'];
}

/** The shell's own script world in the page, and the function by which it reports. */
const WORLD = 'shell';
const REPORT = 'report';

let lastId = 0;

/** An open window, made by `openWindow`. */
export class ShellWindow extends EventEmitter<WindowEvents> {
  readonly id = ++lastId;
  readonly mainFrame: string;
  /** False from the moment in which it begins to close. */
  isOpen = true;
  isFocused = false;
  readonly #browser: Browser;
  readonly #root: Session;
  readonly #page: Session;
  readonly #options: WindowOptions;
  readonly #scheme: Scheme | null;
  readonly #bridge: Bridge | undefined;
  #world = 0;
  #isReloading = false;
  readonly #firstLoad: Promise<unknown> = once(this, 'loaded');
  /** The address of each frame, as the browser tells it. */
  readonly #addresses = new Map<string, string>();

  constructor(browser: Browser, { session, targetId }: Page, options: WindowOptions) {
    super();
    this.#browser = browser;
    this.#root = browser.connection.root;
    this.#page = session;
    this.#options = options;
    this.mainFrame = targetId;
    const { address, source } = options;
    this.#scheme = 'serve' in source ? new Scheme(address, source.serve) : null;
    this.#bridge = options.bridge && new Bridge(session, options.bridge, (frameId) => this.#sender(frameId));
    this.#followPage();
    this.#followEnd();
  }

  /** Sends the page to its address, where it gets nothing before it is locked down. */
  async load(): Promise<void> {
    const { address, ready = Promise.resolve(), source, onDownload, inMemory } = this.#options;
    const site = this.#scheme ? null : `${new URL(address).origin}/`;
    const lockedDown: Promise<unknown> = Promise.all([
      this.#page.send('Page.enable'),
      this.#page.send('Runtime.enable'),
      inMemory && this.#page.send('Network.enable'),
      inMemory && this.#page.send('Network.setCacheDisabled', { cacheDisabled: true }),
      filterRequests(this.#page, {
        scheme: this.#scheme,
        allows: 'allows' in source ? source.allows : () => false,
        lockedDown: () => lockedDown,
      }),
      handDownloads(this.#root, join(this.#browser.profile, 'offered'), onDownload),
      this.#page.send('Runtime.addBinding', { name: REPORT, executionContextName: WORLD }),
      this.#page.send('Page.addScriptToEvaluateOnNewDocument', {
        source: `(${guardPage})(${REPORT}, ${JSON.stringify(site)})`,
        worldName: WORLD,
      }),
      this.#bridge?.install(),
    ]);
    const url = this.#scheme?.toBrowser(address) ?? address;
    // Whoever waits for the rest of the application hears why it isn't ready.
    ready.then(
      () => this.#page.tell('Page.navigate', { url }),
      () => {},
    );
    await lockedDown;
  }

  /** Sends a message to the page's listeners on the channel. Nobody hears it while no page stands. */
  send(channel: string, message: unknown): void {
    this.#bridge?.send(channel, message);
  }

  /** Shows the window above all others, also when it was minimised. Does nothing to one that is closing. */
  async bringToFront(): Promise<void> {
    const place = await this.#place();
    if (place?.bounds.windowState === 'minimized')
      this.#root.tell('Browser.setWindowBounds', {
        windowId: place.windowId,
        bounds: { windowState: 'normal' },
      });
    this.#page.tell('Page.bringToFront');
  }

  /** Closes the window without asking its page. */
  async close(): Promise<void> {
    this.isOpen = false;
    // A passing window has nothing to write down first.
    if (this.#options.passing) this.#browser.kill();
    await this.#browser.close();
  }

  /**
   * Runs a function in the page as if a person had just pressed a key there, out of reach of the page's own
   * scripts. The function may use nothing from outside itself.
   */
  async run(task: (argument: string) => unknown, argument: string): Promise<RemoteObject> {
    const { result, exceptionDetails } = await this.#page.send('Runtime.callFunctionOn', {
      executionContextId: this.#world,
      functionDeclaration: `${task}`,
      arguments: [{ value: argument }],
      awaitPromise: true,
      userGesture: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result;
  }

  /** The path of a file that a person picked in the page. */
  async pathOf(file: RemoteObject): Promise<string> {
    const { path } = await this.#page.send('DOM.getFileInfo', { objectId: file.objectId! });
    return path;
  }

  /** For tests: lets playwright-core's `connectOverCDP` drive the window, once its page has loaded. */
  async guestClient(): Promise<GuestClient> {
    await this.#firstLoad;
    return guestClient(this.#browser.connection);
  }

  #sender(frameId: string): Sender {
    const address = this.#addresses.get(frameId) ?? '';
    const url = this.#scheme?.toOwn(address) ?? address;
    return { windowId: this.id, frame: { id: frameId, url, isMainFrame: frameId === this.mainFrame } };
  }

  #followPage(): void {
    this.#page.on('Page.frameNavigated', ({ frame }) => {
      // The browser's first page has a process of its own, whose news may come after that of the page itself.
      if (frame.id === this.mainFrame && frame.url.startsWith('data:')) return;
      this.#addresses.set(frame.id, frame.url);
    });
    this.#page.on('Page.loadEventFired', () => {
      if (!this.#addresses.has(this.mainFrame)) return;
      this.#isReloading = false;
      this.#page.tell('Page.resetNavigationHistory');
      this.emit('loaded');
    });
    this.#page.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId } = context.auxData as { frameId?: string };
      if (context.name === WORLD && frameId === this.mainFrame) this.#world = context.id;
    });
    this.#page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === REPORT) this.#hear(payload as PageNews);
    });
    this.#root.on('Target.targetCrashed', ({ targetId }) => {
      if (targetId !== this.mainFrame) return;
      this.emit('crashed');
      // A page that dies before it stands would do so for ever.
      if (this.#isReloading) this.#browser.kill();
      else this.#page.tell('Page.reload');
      this.#isReloading = true;
    });
  }

  #hear(news: PageNews): void {
    if (news === 'resized') {
      this.#keepMinSize();
      return;
    }
    const wasFocused = this.isFocused;
    this.isFocused = news === 'focused';
    if (this.isFocused && !wasFocused) this.emit('focused');
  }

  /** A browser's window has no smallest size of its own choosing. */
  async #keepMinSize(): Promise<void> {
    const { width, height } = this.#options.minSize;
    const place = await this.#place();
    if (place?.bounds.windowState !== 'normal') return;
    const now = { width: place.bounds.width ?? 0, height: place.bounds.height ?? 0 };
    if (now.width >= width && now.height >= height) return;
    this.#root.tell('Browser.setWindowBounds', {
      windowId: place.windowId,
      bounds: { width: Math.max(now.width, width), height: Math.max(now.height, height) },
    });
  }

  /** Where the window stands and how large it is; null when it has just gone. */
  async #place(): Promise<CommandResult<'Browser.getWindowForTarget'> | null> {
    return this.#root.send('Browser.getWindowForTarget', { targetId: this.mainFrame }).catch(() => null);
  }

  async #followEnd(): Promise<void> {
    this.#root.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId !== this.mainFrame) return;
      this.isOpen = false;
      // On macOS, a browser outlives its last window.
      this.#browser.close();
    });
    await this.#browser.ended;
    const how = this.isOpen ? 'lost' : 'closed';
    this.isOpen = false;
    this.isFocused = false;
    this.emit('closed', how);
  }
}
