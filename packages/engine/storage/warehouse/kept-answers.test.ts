/*
 * Checks that a kept answer lasts only until a write through either of two connections to one
 * warehouse.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { GscStore } from './gsc-store.ts';
import { internPage } from './interned-texts.ts';
import { keptUntilChanged } from './kept-answers.ts';

test('an answer is kept until anybody has written to the warehouse, this connection included', () => {
  const own = temporaryWarehouse();
  const others = new GscStore(own.db.location()!);
  let times = 0;
  // The counter rises only when the answer is worked out, so a repeated number means that the
  // second call got the kept one.
  const ask = () => keptUntilChanged(own, 'pages', () => ++times);
  expect([ask(), ask()]).toEqual([1, 1]);
  internPage(others, 'https://northside.example.com/');
  others.close();
  expect([ask(), ask()]).toEqual([2, 2]);
  internPage(own, 'https://northside.example.com/contact');
  expect([ask(), ask()]).toEqual([3, 3]);
});
