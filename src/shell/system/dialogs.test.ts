import { expect, test, vi } from 'vitest';
import { installTool } from '../testing/install-tool.ts';
import { askQuestion, chooseFile, chooseFolder } from './dialogs.ts';

const SETTINGS = { name: 'Notes', folder: '/nowhere' };
const QUESTION = { title: 'T', message: 'Go on?', detail: '"$HOME" <b>', accept: 'Go on', refuse: 'Stay' };

test.runIf(process.platform === 'linux')('answers the chosen path, or null when cancelled', async () => {
  const args = installTool('zenity', "echo '/home/me/a folder '");
  expect(await chooseFolder({ title: 'Where?', folder: '/home/me' })).toBe('/home/me/a folder ');
  expect(args()).toContain('--filename=/home/me/');
  expect(await chooseFile({ title: 'Which?', extensions: ['json', 'csv'] })).toBe('/home/me/a folder ');
  expect(args()).toContain('--file-filter=Allowed files | *.json *.csv');
  installTool('zenity', 'exit 1');
  expect(await chooseFolder({ title: 'Where?' })).toBeNull();
  installTool('zenity', 'echo "Gtk-WARNING: cannot open display:" >&2; exit 1');
  await expect(chooseFolder({ title: 'Where?' })).rejects.toThrow('no screen');
  vi.stubEnv('PATH', '/nowhere');
  await expect(chooseFolder({ title: 'Where?' })).rejects.toThrow('needs the program zenity or kdialog');
});

test.runIf(process.platform === 'linux').each([
  // Enter presses the refusing button of both, and ends the second one with 0.
  ['zenity', { accept: 0, enter: 1, escape: 1 }],
  ['kdialog', { accept: 1, enter: 0, escape: 2 }],
])('takes only the accepting button of %s for a yes', async (tool, codes) => {
  const answers = [];
  for (const code of [codes.accept, codes.enter, codes.escape]) {
    installTool(tool, `exit ${code}`);
    answers.push(await askQuestion(SETTINGS, QUESTION));
  }
  expect(answers).toEqual([true, false, false]);
});
