import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';
import { Random } from './random.ts';

/**
 * Has everything that is drawn by chance in this process follow from a seed: ids, tokens and names of files. How long
 * something took is chance too, so nothing takes any time.
 */
export function settleChance(seed: string): void {
  const ids = new Random(`${seed} ids`);
  const fill = <List extends ArrayBufferView>(list: List, chance: Random): List => {
    const bytes = new Uint8Array(list.buffer, list.byteOffset, list.byteLength);
    for (let at = 0; at < bytes.length; at += 1) bytes[at] = chance.whole(0, 255);
    return list;
  };
  globalThis.crypto.getRandomValues = ((list: ArrayBufferView) =>
    fill(list, ids)) as Crypto['getRandomValues'];
  // Apart from the ids, since how many of these are drawn hangs on what runs side by side.
  const tokens = new Random(`${seed} tokens`);
  crypto.randomBytes = ((size: number) => fill(Buffer.alloc(size), tokens)) as typeof crypto.randomBytes;
  const names = new Random(`${seed} names`);
  crypto.randomUUID = () => {
    const hex = fill(Buffer.alloc(16), names).toString('hex');
    return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20)}`;
  };
  syncBuiltinESMExports();
  performance.now = () => 0;
}
