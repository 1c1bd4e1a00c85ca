import { expect, test } from 'vitest';
import { readHistoryFocus } from './history-focus.ts';

test.each([
  ['experiment:12:14', { view: 'Experiments', releaseId: 12 }],
  ['experiment:12:30', null],
  ['history-week', { view: 'Overview', lastDay: null }],
  ['history-week:2026-12-01', { view: 'Overview', lastDay: '2026-12-01' }],
  ['history-week:2026-13-45', { view: 'Overview', lastDay: null }],
  ['history-week:2026-12-1', null],
  [null, null],
])('%s asks the history for %o', (focus, asked) => {
  expect(readHistoryFocus(focus)).toEqual(asked);
});
