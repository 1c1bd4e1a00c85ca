import { sum } from '../sum.ts';

/** A null is a value that nobody knows, and never 0. */
export type Known = number | null;

/** Values that follow one another without a gap, with their places in the list. */
export type KnownRun = { index: number; value: number }[];

export interface WindowTotal {
  /** Null unless every value that is needed is known. */
  total: number | null;
  knownDays: number;
  days: number;
}

/** A line is drawn only within a run, so it never bridges what isn't known. */
export function knownRuns(values: readonly Known[]): KnownRun[] {
  const runs: KnownRun[] = [];
  let run: KnownRun = [];
  for (const [index, value] of values.entries()) {
    if (value === null || !Number.isFinite(value)) {
      run = [];
      continue;
    }
    if (run.length === 0) runs.push(run);
    run.push({ index, value });
  }
  return runs;
}

export function windowTotal(values: readonly Known[], needed: number): WindowTotal {
  const known = values.filter((value) => value !== null);
  const isWhole = values.length === needed && known.length === needed;
  return { total: isWhole ? sum(known) : null, knownDays: known.length, days: values.length };
}
