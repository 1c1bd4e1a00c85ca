import { DatabaseSync } from 'node:sqlite';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { get } from './query.ts';

setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

function openAndClose(): WeakRef<DatabaseSync> {
  const db = new DatabaseSync(':memory:');
  get(db, 'SELECT 1');
  db.close();
  return new WeakRef(db);
}

test('a closed connection leaves memory once another one is used', async () => {
  const closed = openAndClose();
  openAndClose();
  const isGone = () => {
    collectGarbage();
    return closed.deref() === undefined;
  };
  await expect.poll(isGone).toBe(true);
});
