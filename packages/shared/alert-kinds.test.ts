import { expect, test } from 'vitest';
import { isAlertKind } from './alert-kinds.ts';

test('only the exact name of an alert kind is one', () => {
  const values = ['dead_url', 'site_down', 'dead_urls', 'DEAD_URL', ' dead_url', '', 0, undefined];
  expect(values.filter(isAlertKind)).toEqual(['dead_url', 'site_down']);
});
