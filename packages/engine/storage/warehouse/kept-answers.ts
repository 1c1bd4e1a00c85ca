import { writtenVersion } from '../query.ts';
import type { GscStore } from './gsc-store.ts';

/** Enough for a few sites that somebody goes back and forth between. */
const MOST_KEPT = 24;

interface Kept {
  version: string;
  answers: Map<string, unknown>;
}

const keptByStore = new WeakMap<GscStore, Kept>();

/** Answers what was worked out for this key before, until anything in the warehouse changes. */
export function keptUntilChanged<Answer>(store: GscStore, key: string, workOut: () => Answer): Answer {
  const version = writtenVersion(store.db);
  let kept = keptByStore.get(store);
  if (kept?.version !== version) {
    kept = { version, answers: new Map() };
    keptByStore.set(store, kept);
  }
  const { answers } = kept;
  const answer = answers.has(key) ? (answers.get(key) as Answer) : workOut();
  // Put at the end again, so that the one not asked for longest goes first.
  answers.delete(key);
  answers.set(key, answer);
  if (answers.size > MOST_KEPT) answers.delete(answers.keys().next().value!);
  return answer;
}
