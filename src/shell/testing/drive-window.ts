import { chromium, type Page } from 'playwright-core';
import type { ShellWindow } from '../window/shell-window.ts';

/** The page of an open window, for a test to press, type and look. Addresses are the browser's own here. */
export async function driveWindow(window: ShellWindow): Promise<Page> {
  const browser = await chromium.connectOverCDP(await window.guestClient(), { noDefaults: true });
  return browser.contexts()[0]!.pages()[0]!;
}
