import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import type { ShellSettings } from '../settings.ts';
import { openWindow } from '../window/open-window.ts';
import type { ShellWindow, WindowOptions } from '../window/shell-window.ts';
import { driveWindow } from './drive-window.ts';

/** A folder of its own for each test, and no window to be seen. */
export function testSettings(): ShellSettings {
  const folder = mkdtempSync(join(tmpdir(), 'shell-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 30 }));
  return { name: 'Notes', folder, hidden: true };
}

/** An open window on a page of the scheme `notes:`, and the means to drive it. */
export async function openTestWindow(
  html: string,
  options: Partial<WindowOptions> = {},
  settings = testSettings(),
): Promise<{ window: ShellWindow; page: Page }> {
  const window = await openWindow(settings, {
    title: 'Notes',
    background: 'white',
    size: { width: 800, height: 600 },
    minSize: { width: 400, height: 300 },
    address: 'notes://window/',
    source: {
      serve: () => ({ status: 200, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body: html }),
    },
    ...options,
  });
  onTestFinished(() => window.close());
  return { window, page: await driveWindow(window) };
}
