import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { BrowserConnection } from './connection.ts';
import { removeProfile } from './profile.ts';

export interface BrowserOptions {
  /** The application's name, for the window list and for what a person reads when the browser won't start. */
  name: string;
  command: string;
  profile: string;
  /** Removes the profile when the browser has ended. */
  passing: boolean;
  hidden: boolean;
  /** The one host and port that the browser may reach; without it, none at all. */
  server?: string | undefined;
  /** What else this browser is started with. */
  flags: string[];
}

/** Request interception does not see web sockets, WebRTC or prefetching: a proxy that is not there stops them. */
const NO_NETWORK = [
  '--proxy-server=http://127.0.0.1:0',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
];

/** On Windows, Edge and what an administrator's terminal starts can start themselves anew, and lose our pipes. */
const STAYING_ITSELF = ['--edge-skip-compat-layer-relaunch', '--do-not-de-elevate'];

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  // The last one starts a process for a next page, while the only one there is still waits for its own.
  '--disable-features=Translate,MediaRouter,OptimizationHints,SpareRendererForSitePerProcess',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  // Nothing secret is kept in the profile, so the system's keyring need not be opened for it.
  '--password-store=basic',
  '--use-mock-keychain',
];

/** Date fields are written as the page's `lang` says. The browser's own language may be one it has no texts in. */
const FIELDS_IN_PAGE_LANGUAGE = '--enable-features=LangAttributeAwareFormControlUI';

const NO_DISPLAY =
  /cannot open display|Missing X server|Unable to open X display|Failed to connect to Wayland/i;

export class DisplayMissingError extends Error {
  override name = 'DisplayMissingError';
}

export class BrowserFailedError extends Error {
  override name = 'BrowserFailedError';
}

/** One running browser, that ends when this process does: it is reached through pipes that nobody else has. */
export class Browser {
  readonly connection: BrowserConnection;
  readonly profile: string;
  /** Settles when the browser has ended and tidied up, with the last lines that it wrote. */
  readonly ended: Promise<string>;
  readonly #process: ChildProcess;
  readonly #name: string;

  constructor(options: BrowserOptions) {
    if (!options.hidden) requireDisplay(options.name);
    this.#name = options.name;
    this.profile = options.profile;
    this.#process = spawn(options.command, flags(options), {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    });
    const [, , errors, toBrowser, fromBrowser] = this.#process.stdio as unknown as [
      null,
      null,
      Readable,
      Writable,
      Readable,
    ];
    this.connection = new BrowserConnection(toBrowser, fromBrowser);
    let written = '';
    errors.on('data', (chunk: Buffer) => {
      written = (written + chunk.toString()).slice(-2000);
    });
    const ended = new Promise<string>((resolve) => {
      this.#process.on('error', (error) => resolve(error.message));
      this.#process.on('close', () => resolve(written.trim()));
    });
    this.ended = options.passing ? ended.finally(() => removeProfile(options.profile)) : ended;
  }

  /** Settles only when the browser ends, and then fails: for racing against what it should have done. */
  async failure(): Promise<never> {
    const written = await this.ended;
    if (NO_DISPLAY.test(written)) throw new DisplayMissingError(displayMessage(this.#name));
    throw new BrowserFailedError(
      `The browser that shows ${this.#name} ended unexpectedly.\n${written}`.trim(),
    );
  }

  /** Lets the browser write what it keeps, then ends it. */
  async close(): Promise<void> {
    this.connection.root.tell('Browser.close');
    const timer = setTimeout(() => this.kill(), 3000);
    await this.ended;
    clearTimeout(timer);
  }

  kill(): void {
    this.#process.kill('SIGKILL');
  }
}

function flags({ name, profile, hidden, server, flags }: BrowserOptions): string[] {
  const asRoot = process.getuid?.() === 0;
  return [
    '--remote-debugging-pipe',
    ...STAYING_ITSELF,
    `--user-data-dir=${profile}`,
    `--class=${name}`,
    ...NO_NETWORK,
    `--proxy-bypass-list=<-loopback>${server ? `;${server}` : ''}`,
    ...QUIET,
    FIELDS_IN_PAGE_LANGUAGE,
    ...(hidden ? ['--headless=new'] : []),
    // The browser's sandbox refuses to run as root. The second flag keeps it from saying so in the window.
    ...(asRoot ? ['--no-sandbox', '--test-type'] : []),
    ...flags,
  ];
}

function requireDisplay(name: string): void {
  if (process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return;
  throw new DisplayMissingError(displayMessage(name));
}

function displayMessage(name: string): string {
  return `${name} found no screen to open its window on. Start it from a desktop session.`;
}
