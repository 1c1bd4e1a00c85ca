import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, isAbsolute, join } from 'node:path';
import type { BrowserSettings } from './browser-settings.ts';
import { LINUX_CHROMIUM_CANDIDATES } from './linux-chromium-candidates.ts';

const LINUX_COMMANDS = [
  'chromium',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium-browser',
];
const LINUX_FOLDERS = [
  '/usr/bin',
  '/usr/local/bin',
  '/opt/google/chrome',
  '/opt/microsoft/msedge',
  '/snap/bin',
];
/** The most usual one last: macOS gives the links that an owner opens to any running copy of the owner's browser. */
const MAC_PROGRAMS = ['Chromium', 'Microsoft Edge', 'Google Chrome'];
const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

const WHAT_TO_INSTALL: Partial<Record<NodeJS.Platform, string>> = {
  linux:
    'Install one, for example with "sudo apt install chromium", or on Ubuntu with "sudo snap install chromium", and start again.',
  darwin: 'Install Google Chrome from google.com/chrome, and start again.',
  win32: 'Install Microsoft Edge or Google Chrome, and start again.',
};

export class BrowserMissingError extends Error {
  override name = 'BrowserMissingError';
}

/** The program of an installed browser of the Chromium family. */
export function findBrowser(
  settings: Pick<BrowserSettings, 'name' | 'browser'>,
  platform = process.platform,
  env = process.env,
): string {
  if (settings.browser) {
    if (isProgram(settings.browser)) return settings.browser;
    throw new BrowserMissingError(
      `${settings.name} is set to use the browser ${settings.browser}, but there is no such program.`,
    );
  }
  const found = candidates(platform, env).filter(isProgram);
  const command = found.find((path) => !snapName(path)) ?? found[0];
  if (command) return command;
  throw new BrowserMissingError(
    `${settings.name} shows its window with Chromium, Google Chrome or Microsoft Edge, and none of them was found. ${
      WHAT_TO_INSTALL[platform] ?? 'Install one of them, and start again.'
    }`,
  );
}

/** The snap package that a program belongs to. Such a browser may write only into its own folder. */
export function snapName(command: string): string | null {
  if (command.startsWith('/snap/bin/')) return basename(command);
  const path = realpathSync(command);
  const isSmallScript = statSync(path).size < 10_000;
  return isSmallScript ? (/\/snap\/bin\/([\w-]+)/.exec(readFileSync(path, 'latin1'))?.[1] ?? null) : null;
}

function candidates(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): string[] {
  if (platform === 'darwin')
    return MAC_PROGRAMS.flatMap((name) =>
      ['/Applications', join(homedir(), 'Applications')].map((folder) =>
        join(folder, `${name}.app/Contents/MacOS/${name}`),
      ),
    );
  if (platform === 'win32')
    return WINDOWS_PROGRAMS.flatMap((program) =>
      [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA]
        .filter((folder) => folder !== undefined)
        .map((folder) => join(folder, program)),
    );
  const folders = [...(env.PATH ?? '').split(delimiter).filter(isAbsolute), ...LINUX_FOLDERS];
  return [
    ...LINUX_CHROMIUM_CANDIDATES.map(({ path }) => path),
    ...LINUX_COMMANDS.flatMap((command) => folders.map((folder) => join(folder, command))),
    '/opt/microsoft/msedge/msedge',
  ];
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
