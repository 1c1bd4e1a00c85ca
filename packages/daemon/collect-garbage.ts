import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

type GarbageCollector = (options?: { type: 'minor' }) => void;

let collector: GarbageCollector | undefined;

/** A minor run takes less than a millisecond and clears what is new. */
export const collectGarbage: GarbageCollector = (options) => {
  // V8 hands out its own only on request, and each time with a quarter of a megabyte around it.
  collector ??= requestCollector();
  collector(options);
};

function requestCollector(): GarbageCollector {
  setFlagsFromString('--expose-gc');
  return runInNewContext('gc');
}
