import type { BrowserSettings } from '#engine/browser/browser-settings.ts';

/** What every part of the shell is told about the application it serves. */
export interface ShellSettings extends BrowserSettings {
  /** Runs windows without showing them, for tests. */
  hidden?: boolean | undefined;
}
