import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pretendEnv } from '#test/support/pretend.ts';
import { findBrowser, snapName } from './find-browser.ts';

function folderWith(programs: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), 'browsers-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  for (const [path, script] of Object.entries(programs)) {
    mkdirSync(join(folder, path, '..'), { recursive: true });
    writeFileSync(join(folder, path), script);
    chmodSync(join(folder, path), 0o755);
  }
  return folder;
}

test('prefers a browser that is free to use any folder', () => {
  const snap = '#!/bin/sh\nexec /snap/bin/chromium "$@"';
  const folder = folderWith({ chromium: snap, 'microsoft-edge': '#!/bin/sh' });
  expect(snapName(join(folder, 'chromium'))).toBe('chromium');
  expect(findBrowser({ name: 'Notes' }, 'linux', { PATH: folder })).not.toBe(join(folder, 'chromium'));
});

test.runIf(existsSync('/usr/bin/chromium'))("takes the system's own browser before one on the path", () => {
  const folder = folderWith({ chromium: '#!/bin/sh' });
  expect(findBrowser({ name: 'Notes' }, 'linux', { PATH: folder })).toBe('/usr/bin/chromium');
});

test('finds Windows browsers in the folders that Windows names', () => {
  const folder = folderWith({ 'Microsoft\\Edge\\Application\\msedge.exe': '' });
  const env = { 'ProgramFiles(x86)': folder };
  expect(findBrowser({ name: 'Notes' }, 'win32', env)).toBe(
    join(folder, 'Microsoft\\Edge\\Application\\msedge.exe'),
  );
});

test.runIf(process.platform !== 'win32')("on a Mac, leaves Chrome to its owner's links if it can", () => {
  const programs = ['Google Chrome', 'Microsoft Edge'].map(
    (name) => `Applications/${name}.app/Contents/MacOS/${name}`,
  );
  const home = folderWith(Object.fromEntries(programs.map((path) => [path, ''])));
  pretendEnv({ HOME: home });
  const find = () => findBrowser({ name: 'Notes' }, 'darwin', {});
  expect(find()).toBe(join(home, programs[1]!));
  rmSync(join(home, programs[1]!));
  expect(find()).toBe(join(home, programs[0]!));
});

test('says what to install, or which setting is wrong', () => {
  expect(() => findBrowser({ name: 'Notes' }, 'win32', {})).toThrow(
    'Notes shows its window with Chromium, Google Chrome or Microsoft Edge, and none of them was found. ' +
      'Install Microsoft Edge or Google Chrome, and start again.',
  );
  expect(() => findBrowser({ name: 'Notes', browser: '/no/browser' })).toThrow('/no/browser');
});
