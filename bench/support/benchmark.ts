import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** One figure that counts for the people who use Drumel, beside plain SQLite doing the same work in the same run. */
export interface Benchmark {
  name: string;
  aim: string;
  measure: () => Promise<Outcome>;
}

export interface Outcome {
  figure: string;
  comparison: string;
  met: boolean;
}

/** Does its work on a fresh set-up of its own and answers how many milliseconds the work alone took. */
export type Side = () => number | Promise<number>;

export interface Medians {
  ours: number;
  plain: number;
}

const RUNS = 9;

/**
 * The median of each side. They take turns at going first, and the first pair of runs, which compiles the code and
 * warms the disk's cache, counts for neither.
 */
export async function compare(ours: Side, plain: Side): Promise<Medians> {
  const times: Record<keyof Medians, number[]> = { ours: [], plain: [] };
  for (let run = 0; run <= RUNS; run += 1) {
    const turns = run % 2 === 0 ? (['ours', 'plain'] as const) : (['plain', 'ours'] as const);
    for (const side of turns) {
      const time = await (side === 'ours' ? ours : plain)();
      if (run > 0) times[side].push(time);
    }
  }
  return { ours: median(times.ours), plain: median(times.plain) };
}

export function timed(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

export function milliseconds(time: number): string {
  return `${time < 10 ? time.toFixed(1) : Math.round(time)} ms`;
}

export function microseconds(time: number): string {
  return `${Math.round(time * 1000)} µs`;
}

/** Judges by speed: ours has to reach 70% of the plain one's. */
export function speedOutcome({ ours, plain }: Medians, plainWay: string): Outcome {
  const share = plain / ours;
  return {
    figure: milliseconds(ours),
    comparison: `${milliseconds(plain)} with ${plainWay}: ${Math.round(share * 100)}% of that speed`,
    met: share >= 0.7,
  };
}

export function benchFolder() {
  return mkdtempDisposableSync(join(tmpdir(), 'drumel-bench-'));
}

export function median(times: number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!;
}
