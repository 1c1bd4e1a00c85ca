import { expect, test } from 'vitest';
import { inboxFocus } from './inbox-focus.ts';

test('a focus holds its values as they are', () => {
  expect([
    inboxFocus.experiment(12, 28),
    inboxFocus.experiment('12', 28),
    inboxFocus.quickWin(' hot water: 24/7 @ home', 'https://a.example/?q=1%20'),
  ]).toEqual([
    'experiment:12:28',
    'experiment:12:28',
    'quick-win: hot water: 24/7 @ home@https://a.example/?q=1%20',
  ]);
});
