import { BrowserMissingError, findBrowser } from '#engine/browser/find-browser.ts';
import { LINUX_CHROMIUM_CANDIDATES } from '#engine/browser/linux-chromium-candidates.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { type Diagnosis, found } from './diagnosis.ts';

/** Whether there is a browser that can render a page. */
export function checkBrowser(): Diagnosis {
  try {
    const browser = findBrowser({ name: PRODUCT_NAME });
    const known = LINUX_CHROMIUM_CANDIDATES.find(({ path }) => path === browser);
    return found('ok', known ? `${known.label} (${browser})` : browser);
  } catch (error) {
    if (!(error instanceof BrowserMissingError)) throw error;
    return found(
      'problem',
      'No Chromium, Google Chrome or Microsoft Edge was found, so no page can be rendered.',
      'Install one of them.',
    );
  }
}
