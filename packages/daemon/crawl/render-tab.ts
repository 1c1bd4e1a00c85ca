import { setTimeout as pause } from 'node:timers/promises';
import type { Browser } from '#engine/browser/browser.ts';
import type { Session } from '#engine/browser/connection.ts';
import type { EventPayload } from '#engine/browser/protocol.ts';
import type { PageResources } from './page-resources.ts';

export interface ServedPage {
  url: string;
  headers: Headers;
  html: Buffer;
}

/** A page that takes longer is read as it is by then. */
export const LONGEST_MS = 10_000;
const LOOK_MS = 50;
/** Once the page has asked for nothing between so many looks, it has found what it shows. */
const QUIET_LOOKS = 6;
const MOST_REQUESTS = 150;
const MOST_HTML = 2_000_000;
/**
 * A notice about cookies is no part of what the page says. It lies over the page, is a dialogue or is named for cookies.
 * So can the whole page be, which may link to its cookie policy. Only a notice names cookies or consent in every few sentences.
 */
const WITHOUT_NOTICES = `
  for (const part of document.querySelectorAll('body *')) {
    const isBeside =
      /cookie|consent|gdpr/i.test(part.id + ' ' + part.getAttribute('class')) ||
      part.matches('[role$=dialog]') ||
      getComputedStyle(part).position === 'fixed';
    if (!isBeside || part.querySelector('h1, main')) continue;
    const mentions = part.textContent.split(/cookie|consent/i).length - 1;
    if (part.textContent.length < 900 * mentions) part.remove();
  }`;
/** Headers that matter to what a page may do. */
const KEPT_HEADERS = ['content-type', 'content-security-policy'];

/** The page that is being shown, and how far it is. */
interface Showing {
  page: ServedPage;
  isServed: boolean;
  isLoaded: boolean;
  asked: number;
  open: number;
}

/** The one tab of a browser, in which pages are shown one after another. */
export class RenderTab {
  readonly #session: Session;
  readonly #resources: PageResources;
  #showing: Showing | null = null;

  private constructor(session: Session, resources: PageResources) {
    this.#session = session;
    this.#resources = resources;
  }

  static async open({ connection }: Browser, resources: PageResources): Promise<RenderTab> {
    const { root } = connection;
    const { targetId } = await root.send('Target.createTarget', { url: 'about:blank' });
    const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true });
    const session = connection.session(sessionId);
    const tab = new RenderTab(session, resources);
    session.on('Fetch.requestPaused', (paused) => void tab.#answer(paused));
    session.on('Page.loadEventFired', () => {
      // The last page may have been loading still.
      if (tab.#showing?.isServed) tab.#showing.isLoaded = true;
    });
    session.on('Page.javascriptDialogOpening', () =>
      session.tell('Page.handleJavaScriptDialog', { accept: false }),
    );
    await Promise.all([
      session.send('Page.enable'),
      session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    ]);
    return tab;
  }

  /** The HTML of a page once its scripts have run. */
  async show(page: ServedPage): Promise<string> {
    const showing = { page, isServed: false, isLoaded: false, asked: 0, open: 0 };
    this.#showing = showing;
    const { frameId } = await this.#session.send('Page.navigate', { url: page.url });
    const latest = performance.now() + LONGEST_MS;
    for (let quiet = 0; quiet < QUIET_LOOKS && performance.now() < latest; ) {
      const { asked } = showing;
      await pause(LOOK_MS);
      // It answers between its scripts: while they work, or the computer is busy, no time has passed for the page.
      if (showing.isLoaded) {
        const answer = this.#session.send('Runtime.evaluate', { expression: '0' });
        await Promise.race([answer, pause(latest - performance.now())]);
      }
      quiet = showing.isLoaded && showing.open === 0 && showing.asked === asked ? quiet + 1 : 0;
    }
    if (!showing.isServed) throw new Error('The browser still shows the page before.');
    // A world of its own, in which the page's scripts can't have changed anything.
    const { executionContextId } = await this.#session.send('Page.createIsolatedWorld', { frameId });
    const { result } = await this.#session.send('Runtime.evaluate', {
      contextId: executionContextId,
      expression: `${WITHOUT_NOTICES}; document.documentElement.outerHTML.slice(0, ${MOST_HTML})`,
      returnByValue: true,
    });
    return String(result.value);
  }

  /** The page itself is there already. All else is fetched for it. */
  async #answer({ requestId, request, resourceType }: Paused): Promise<void> {
    const showing = this.#showing!;
    if (!showing.isServed && isSameAddress(request.url, showing.page.url)) {
      showing.isServed = true;
      this.#session.tell('Fetch.fulfillRequest', { requestId, ...served(showing.page) });
      return;
    }
    showing.asked += 1;
    showing.open += 1;
    const { url, method, headers } = request;
    const isTooMuch = showing.asked > MOST_REQUESTS;
    const answer = isTooMuch
      ? null
      : await this.#resources.fetch({ url, method, headers, type: resourceType });
    if (answer) this.#session.tell('Fetch.fulfillRequest', { requestId, ...answer });
    else {
      // An aborted navigation leaves the page standing: where a script wants to go is another page.
      const errorReason = resourceType === 'Document' ? 'Aborted' : 'BlockedByClient';
      this.#session.tell('Fetch.failRequest', { requestId, errorReason });
    }
    showing.open -= 1;
  }
}

type Paused = EventPayload<'Fetch.requestPaused'>;

/** Browsers spell some signs as a percent sign and digits that addresses may hold as they are. */
function isSameAddress(one: string, other: string): boolean {
  const plain = (address: string) =>
    address.replace(/%[\da-f]{2}/gi, (code) => String.fromCharCode(Number.parseInt(code.slice(1), 16)));
  return plain(one) === plain(other);
}

function served({ headers, html }: ServedPage) {
  return {
    responseCode: 200,
    responseHeaders: [
      ...[...headers]
        .filter(([name]) => KEPT_HEADERS.includes(name))
        .map(([name, value]) => ({ name, value })),
      // Or the browser would keep the page, to be able to go back to it.
      { name: 'cache-control', value: 'no-store' },
    ],
    body: html.toString('base64'),
  };
}
