import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { Browser } from '#engine/browser/browser.ts';
import type { Session } from '#engine/browser/connection.ts';
import { BrowserMissingError, findBrowser } from '#engine/browser/find-browser.ts';
import { passingProfile, removeLeftovers } from '#engine/browser/profile.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { PageResources } from './page-resources.ts';

export interface ServedPage {
  url: string;
  headers: Headers;
  html: Buffer;
}

/** A page that takes longer is read as it is by then. */
const LONGEST_MS = 10_000;
/** Once nothing has been asked for so long, the page has found what it shows. */
const QUIET_MS = 300;
const MOST_REQUESTS = 150;
/** A browser keeps something of every page it has shown. */
const PAGES_EACH = 200;
const MOST_HTML = 2_000_000;
/** Headers that matter to what a page may do. */
const KEPT_HEADERS = ['content-type', 'content-security-policy'];
/** In a row. Then it's the browser, and not the pages. */
const MOST_FAILURES = 3;

/**
 * Shows pages in an installed browser without a window, to see what their scripts make of them. It starts with the
 * first page that has to be shown.
 */
export class PageRenderer {
  readonly #folder: string;
  readonly #resources: PageResources;
  readonly #command: string;
  readonly #signal: AbortSignal;
  #browser: Browser | null = null;
  #shown = 0;
  #failures = 0;

  private constructor(command: string, dataDir: string, resources: PageResources, signal: AbortSignal) {
    this.#command = command;
    this.#folder = join(dataDir, 'crawl-browser');
    this.#resources = resources;
    this.#signal = signal;
    signal.addEventListener('abort', () => this.#browser?.kill());
  }

  /** Null where there is no browser. */
  static find(dataDir: string, resources: PageResources, signal: AbortSignal): PageRenderer | null {
    try {
      return new PageRenderer(findBrowser({ name: PRODUCT_NAME }), dataDir, resources, signal);
    } catch (error) {
      if (error instanceof BrowserMissingError) return null;
      throw error;
    }
  }

  /** The browser shows nothing any more, whatever the page. */
  get hasGivenUp(): boolean {
    return this.#failures >= MOST_FAILURES;
  }

  /** The page's HTML once its scripts have run. Null when the browser could not cope with it. */
  async render(page: ServedPage): Promise<string | null> {
    if (this.hasGivenUp) return null;
    if (this.#shown >= PAGES_EACH) await this.end();
    this.#browser ??= this.#start();
    this.#shown += 1;
    const browser = this.#browser;
    // Scripts can keep a page from answering at all.
    const timer = setTimeout(() => browser.kill(), 2 * LONGEST_MS);
    const html = await Promise.race([
      show(browser, page, this.#resources).catch(() => null),
      browser.ended.then(() => null),
    ]);
    clearTimeout(timer);
    this.#signal.throwIfAborted();
    this.#failures = html === null ? this.#failures + 1 : 0;
    // Whatever held it up would hold up the next page too.
    if (html === null) await this.end();
    return html;
  }

  async end(): Promise<void> {
    const browser = this.#browser;
    this.#browser = null;
    this.#shown = 0;
    browser?.kill();
    await browser?.ended;
  }

  #start(): Browser {
    const settings = { name: `${PRODUCT_NAME} crawler`, folder: this.#folder };
    removeLeftovers(settings, this.#command);
    return new Browser({
      name: settings.name,
      command: this.#command,
      profile: passingProfile(settings, this.#command),
      passing: true,
      hidden: true,
      flags: ['--no-startup-window', '--mute-audio'],
    });
  }
}

async function show({ connection }: Browser, page: ServedPage, resources: PageResources): Promise<string> {
  const { root } = connection;
  const { targetId } = await root.send('Target.createTarget', { url: 'about:blank' });
  try {
    const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true });
    const session = connection.session(sessionId);
    const loading = answerRequests(session, page, resources);
    session.on('Page.javascriptDialogOpening', () =>
      session.tell('Page.handleJavaScriptDialog', { accept: false }),
    );
    await Promise.all([
      session.send('Page.enable'),
      session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    ]);
    const { frameId } = await session.send('Page.navigate', { url: page.url });
    await loading.settled();
    // A world of its own, in which the page's scripts can't have changed anything.
    const { executionContextId } = await session.send('Page.createIsolatedWorld', { frameId });
    const { result } = await session.send('Runtime.evaluate', {
      contextId: executionContextId,
      expression: `document.documentElement.outerHTML.slice(0, ${MOST_HTML})`,
      returnByValue: true,
    });
    return String(result.value);
  } finally {
    root.tell('Target.closeTarget', { targetId });
  }
}

/** Answers all that the page asks for, itself first. */
function answerRequests(session: Session, page: ServedPage, resources: PageResources) {
  const loaded = new Promise<void>((resolve) => session.on('Page.loadEventFired', () => resolve()));
  let isServed = false;
  let asked = 0;
  let open = 0;
  let lastAt = performance.now();

  session.on('Fetch.requestPaused', async ({ requestId, request, resourceType }) => {
    lastAt = performance.now();
    if (!isServed && request.url === page.url) {
      isServed = true;
      session.tell('Fetch.fulfillRequest', { requestId, ...served(page) });
      return;
    }
    asked += 1;
    open += 1;
    const { url, method, headers } = request;
    const answer =
      asked > MOST_REQUESTS ? null : await resources.fetch({ url, method, headers, type: resourceType });
    if (answer) session.tell('Fetch.fulfillRequest', { requestId, ...answer });
    else {
      // An aborted navigation leaves the page standing: where a script wants to go is another page.
      const errorReason = resourceType === 'Document' ? 'Aborted' : 'BlockedByClient';
      session.tell('Fetch.failRequest', { requestId, errorReason });
    }
    open -= 1;
    lastAt = performance.now();
  });

  return {
    async settled(): Promise<void> {
      const latest = performance.now() + LONGEST_MS;
      await Promise.race([loaded, pause(LONGEST_MS)]);
      while (performance.now() < latest && (open > 0 || performance.now() - lastAt < QUIET_MS)) {
        await pause(QUIET_MS / 6);
      }
    },
  };
}

function served({ headers, html }: ServedPage) {
  return {
    responseCode: 200,
    responseHeaders: [...headers]
      .filter(([name]) => KEPT_HEADERS.includes(name))
      .map(([name, value]) => ({ name, value })),
    body: html.toString('base64'),
  };
}
