import { join } from 'node:path';
import { Browser } from '#engine/browser/browser.ts';
import { BrowserMissingError, findBrowser } from '#engine/browser/find-browser.ts';
import { passingProfile, removeLeftovers } from '#engine/browser/profile.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { PageResources } from './page-resources.ts';
import { LONGEST_MS, RenderTab, type ServedPage } from './render-tab.ts';

/** In the data directory. Whatever a browser keeps of the pages that it shows is below it. */
export const CRAWL_BROWSER_DIRNAME = 'crawl-browser';
/** A browser keeps something of every page it has shown. */
const PAGES_EACH = 100;
/** On a busy computer a browser takes longer to start than any page may take. */
const LONGEST_START_MS = 60_000;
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
  #tab: Promise<RenderTab> | null = null;
  #shown = 0;
  #failures = 0;

  private constructor(command: string, dataDir: string, resources: PageResources, signal: AbortSignal) {
    this.#command = command;
    this.#folder = join(dataDir, CRAWL_BROWSER_DIRNAME);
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
    const startMs = this.#browser ? 0 : LONGEST_START_MS;
    this.#browser ??= this.#start();
    this.#shown += 1;
    const browser = this.#browser;
    this.#tab ??= RenderTab.open(browser, this.#resources);
    // Scripts can keep a page from answering at all.
    const timer = setTimeout(() => browser.kill(), startMs + 2 * LONGEST_MS);
    const html = await Promise.race([
      this.#tab.then((tab) => tab.show(page)).catch(() => null),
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
    this.#tab = null;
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
      flags: ['--no-startup-window', '--mute-audio', '--enable-low-end-device-mode', '--in-process-gpu'],
    });
  }
}
