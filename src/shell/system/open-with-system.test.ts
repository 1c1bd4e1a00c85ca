import { expect, test } from 'vitest';
import { installTool } from '../testing/install-tool.ts';
import { openAddress, openPath, showItemInFolder } from './open-with-system.ts';

test.runIf(process.platform === 'linux')('hands over what to open, and tells what went wrong', async () => {
  const args = installTool('xdg-open', 'exit 0');
  expect(await openPath('/reports/May 2026.pdf')).toBe('');
  expect(args()).toEqual(['/reports/May 2026.pdf']);
  expect(await openAddress('https://example.com/a b?q="')).toBe('');
  expect(args()).toEqual(['https://example.com/a%20b?q=%22']);
  // Without a file manager to ask, the folder is the next best.
  expect(await showItemInFolder('/reports/May 2026.pdf')).toBe('');
  expect(args()).toEqual(['/reports']);

  installTool('xdg-open', 'exit 2');
  expect(await openPath('/reports/gone.pdf')).toBe('There is no such file.');
  installTool('another', '');
  expect(await openPath('/reports/May 2026.pdf')).toBe('This computer has no program to open it with.');
});

test.runIf(process.platform === 'linux')(
  'names the file to the file manager, whatever its name',
  async () => {
    const args = installTool('dbus-send', 'exit 0');
    expect(await showItemInFolder('/reports/a, b.html')).toBe('');
    expect(args()).toContain('array:string:file:///reports/a%2C%20b.html');
  },
);
