import { existsSync } from 'node:fs';
import { LINUX_CHROMIUM_CANDIDATES } from '#engine/browser/linux-chromium-candidates.ts';
import { type Diagnosis, found } from './diagnosis.ts';

/** Whether there is a browser that can render a page. */
export function checkBrowser(): Diagnosis {
  const browser = LINUX_CHROMIUM_CANDIDATES.find(({ path }) => existsSync(path));
  if (browser) return found('ok', `${browser.label} (${browser.path})`);
  return found(
    'problem',
    'No Chromium or Google Chrome was found, so no page can be rendered.',
    "Install one of them from your system's packages.",
  );
}
