import { existsSync } from 'node:fs';
import { LINUX_CHROMIUM_CANDIDATES } from '#engine/browser/linux-chromium-candidates.ts';
import { type Finding, finding } from './finding.ts';

/** The places are known for Linux only. */
export function checkBrowser(): Finding | null {
  if (process.platform !== 'linux') return null;
  const found = LINUX_CHROMIUM_CANDIDATES.find(({ path }) => existsSync(path));
  return found
    ? finding('ok', 'Browser', `${found.label} (${found.path})`)
    : finding(
        'problem',
        'Browser',
        'No Chromium or Google Chrome was found, so no page can be rendered.',
        "Install one of them from your system's packages.",
      );
}
