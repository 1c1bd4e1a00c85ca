/*
 * Draws one bar per run from `runPips`, side by side, with a dot in those marked `cited`.
 */
import type { VisibilityPromptSummary } from '#bridge/calls/visibility-calls.ts';
import { runPips } from './answer-rules.ts';
import styles from './run-pip-strip.module.css';

const WIDTH = 8;
/**
 * The gap of 3 follows each pip, and the strip's width drops the last one: 4 pips take 4 * 11 - 3
 * = 41.
 */
const STEP = WIDTH + 3;

/** Draws how each run went. The badge beside it says the same in words. */
export function RunPipStrip({ summary }: { summary: VisibilityPromptSummary }) {
  const pips = runPips(summary);
  return (
    <svg className={styles.strip} width={pips.length * STEP - 3} height="16" aria-hidden="true">
      {pips.map((pip, index) => (
        <g key={index} data-pip={pip} transform={`translate(${index * STEP} 1)`}>
          <rect x="0.5" y="0.5" width={WIDTH - 1} height="13" rx="1.5" />
          {pip === 'cited' && <circle cx={WIDTH / 2} cy="3.5" r="1.25" />}
        </g>
      ))}
    </svg>
  );
}
