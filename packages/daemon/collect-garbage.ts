import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

type GarbageCollector = (options?: { type: 'minor' }) => void;

/** V8's own, which it hands out only on request. A minor run takes less than a millisecond and clears what is new. */
export function garbageCollector(): GarbageCollector {
  setFlagsFromString('--expose-gc');
  return runInNewContext('gc');
}
