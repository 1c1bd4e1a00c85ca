/*
 * Checks that each platform's undo command comes out ready to paste, down to the quoting of
 * awkward paths. The command must match exactly, while the words beside it need only contain a
 * given piece.
 */
import { expect, test } from 'vitest';
import { type ServiceKind, serviceUndoLines } from './platform-text.ts';

// The systemd row passes a path yet expects the plain command, since that branch ignores it. The
// curly apostrophe is doubled because PowerShell takes it for a closing quote too.
test.each<[ServiceKind, string | null, string, string]>([
  ['systemd', '/opt/drumel/cli', 'drumel service disable', 'or: systemctl --user disable --now'],
  [
    'launchd',
    null,
    '/Applications/Drumel.app/Contents/Resources/bin/drumel service disable --remove',
    '(change the path if Drumel.app is not in Applications)',
  ],
  [
    'launchd',
    "/Users/jo/Jo's Apps/drumel",
    "'/Users/jo/Jo'\\''s Apps/drumel' service disable --remove",
    "then run `'/Users/jo/Jo'\\''s Apps/drumel' stop`.",
  ],
  ['task-scheduler', null, 'drumel service disable', 'or disable the DrumelDaemon-…'],
  [
    'task-scheduler',
    'C:\\Users\\$jo’s\\drumel.cmd',
    "& 'C:\\Users\\$jo’’s\\drumel.cmd' service disable --remove",
    'Run this in PowerShell',
  ],
])('%s at %s is turned off with a command that can be pasted', (kind, cliPath, command, words) => {
  expect(serviceUndoLines(kind, cliPath)).toEqual([command, expect.stringContaining(words)]);
});
