/*
 * Turns the run counts of a prompt into what the screen shows: a tone, a strip of pips and totals
 * for each engine. These are pure functions of the summaries, so they can be tested without a
 * screen.
 */
import type { VisibilityPromptSummary } from '#bridge/calls/visibility-calls.ts';
import type { StatusTone } from '../../../../components/pieces/status-badge.tsx';

export type Pip = 'cited' | 'mentioned' | 'missed' | 'pending';

export interface EngineTile {
  engine: VisibilityPromptSummary['engine'];
  prompts: number;
  mentioned: number;
  cited: number;
}

/** The share of the runs that has to name the business for a good reading */
const MOST_OF_THEM = 0.66;

export function confidenceTone({
  totalRuns,
  mentionRate,
  mentionedCount,
}: Pick<VisibilityPromptSummary, 'totalRuns' | 'mentionRate' | 'mentionedCount'>): StatusTone {
  // Has to come first: with no runs the threshold below is 0, and 0 mentions would pass.
  if (totalRuns === 0 || mentionRate === null) return 'neutral';
  // Rounded up to whole runs: 3 runs need 2 mentions (1.98), 7 need 5 (4.62).
  if (mentionedCount >= Math.ceil(MOST_OF_THEM * totalRuns)) return 'pass';
  return mentionedCount > 0 ? 'warn' : 'fail';
}

/** One for each run, the best first: three at least, and five at most. */
export function runPips({
  totalRuns,
  mentionedCount,
  citedCount,
}: Pick<VisibilityPromptSummary, 'totalRuns' | 'mentionedCount' | 'citedCount'>): Pip[] {
  return Array.from({ length: Math.min(5, Math.max(3, totalRuns)) }, (_, index) => {
    // Relies on cited runs being counted among the mentioned ones: 3 runs, 2 mentioned, 1 cited
    // give cited, mentioned, missed.
    if (index < citedCount) return 'cited';
    if (index < mentionedCount) return 'mentioned';
    return index < totalRuns ? 'missed' : 'pending';
  });
}

/**
 * Counts prompts, not runs: a prompt named in 1 run of 3 adds one to `mentioned`.
 */
export function engineTiles(summaries: readonly VisibilityPromptSummary[]): EngineTile[] {
  return [...Map.groupBy(summaries, ({ engine }) => engine)].map(([engine, prompts]) => ({
    engine,
    prompts: prompts.length,
    mentioned: prompts.filter(({ mentionedCount }) => mentionedCount > 0).length,
    cited: prompts.filter(({ citedCount }) => citedCount > 0).length,
  }));
}
