import { Browser } from './browser.ts';
import type { BrowserSettings } from './browser-settings.ts';
import { findBrowser } from './find-browser.ts';
import { passingProfile } from './profile.ts';
import type { CommandInput } from './protocol.ts';

/** Lengths are in inches. */
export interface PdfOptions {
  paper: { width: number; height: number };
  margins: { top: number; bottom: number; left: number; right: number };
  /** HTML in which the classes `title`, `pageNumber` and `totalPages` are filled in. */
  header: string;
  footer: string;
  /** Ends the print, which then fails with the signal's reason. */
  signal?: AbortSignal;
}

const ADDRESS = 'https://print.invalid/';

/**
 * Prints a whole HTML document, in a browser of its own that shows no window, runs no script and loads nothing
 * but what the document itself holds.
 */
export async function printPdf(
  settings: BrowserSettings,
  html: string,
  options: PdfOptions,
): Promise<Buffer> {
  options.signal?.throwIfAborted();
  const command = findBrowser(settings);
  const browser = new Browser({
    name: settings.name,
    command,
    profile: passingProfile(settings, command),
    passing: true,
    hidden: true,
    flags: ['--no-startup-window'],
  });
  const stop = () => browser.kill();
  options.signal?.addEventListener('abort', stop);
  try {
    return await Promise.race([print(browser, html, options), browser.failure()]);
  } catch (error) {
    options.signal?.throwIfAborted();
    throw error;
  } finally {
    options.signal?.removeEventListener('abort', stop);
    browser.kill();
    await browser.ended;
  }
}

async function print({ connection }: Browser, html: string, options: PdfOptions): Promise<Buffer> {
  const { root } = connection;
  const { targetId } = await root.send('Target.createTarget', { url: 'about:blank' });
  const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true });
  const page = connection.session(sessionId);
  page.on('Fetch.requestPaused', ({ requestId, request }) => {
    if (request.url !== ADDRESS) {
      page.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
      return;
    }
    page.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }],
      body: Buffer.from(html).toString('base64'),
    });
  });
  const loaded = new Promise<void>((resolve) => page.on('Page.loadEventFired', () => resolve()));
  await Promise.all([
    page.send('Page.enable'),
    page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    page.send('Emulation.setScriptExecutionDisabled', { value: true }),
  ]);
  await page.send('Page.navigate', { url: ADDRESS });
  await loaded;
  const { data } = await page.send('Page.printToPDF', pageSettings(options));
  return Buffer.from(data, 'base64');
}

function pageSettings({ paper, margins, header, footer }: PdfOptions): CommandInput<'Page.printToPDF'> {
  return {
    paperWidth: paper.width,
    paperHeight: paper.height,
    marginTop: margins.top,
    marginBottom: margins.bottom,
    marginLeft: margins.left,
    marginRight: margins.right,
    printBackground: true,
    displayHeaderFooter: true,
    headerTemplate: header,
    footerTemplate: footer,
    preferCSSPageSize: false,
    generateTaggedPDF: true,
    generateDocumentOutline: true,
  };
}
