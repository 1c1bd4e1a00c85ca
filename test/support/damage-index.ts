import { readFileSync, writeFileSync } from 'node:fs';

/**
 * Changes the last place where a closed database holds a text. For a text in a column with an index that leaves every
 * page sound, and the index in disagreement with its table.
 */
export function damageIndex(database: string, text: string): void {
  const bytes = readFileSync(database);
  const at = bytes.lastIndexOf(text);
  if (at === -1 || at === bytes.indexOf(text)) throw new Error(`${database} holds "${text}" once at most.`);
  bytes[at]! ^= 1;
  writeFileSync(database, bytes);
}
