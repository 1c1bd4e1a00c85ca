// Installs Debian's Chromium where there is no browser to show the window with, as far as that needs no questions.
import { execFileSync } from 'node:child_process';
import { findBrowser } from '#engine/browser/find-browser.ts';
import { readTextIfPresent } from '#engine/storage/read-text.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';

export function installBrowser(): void {
  if (hasBrowser() || !isDebianAsRoot()) return;
  console.error(`Installing Chromium, which shows ${PRODUCT_NAME}'s window…`);
  try {
    aptGet('update');
    aptGet('install', '--yes', '--no-install-recommends', 'chromium');
  } catch {
    console.error('The installation did not finish. Install the package chromium by hand.');
  }
}

function hasBrowser(): boolean {
  try {
    return findBrowser({ name: PRODUCT_NAME }) !== '';
  } catch {
    return false;
  }
}

function isDebianAsRoot(): boolean {
  const isDebian = /^ID=debian$/m.test(readTextIfPresent('/etc/os-release') ?? '');
  return isDebian && process.getuid?.() === 0;
}

function aptGet(...args: string[]): void {
  execFileSync('apt-get', ['--quiet=2', ...args], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
}
