/*
 * Lays out the price of a previewed run beside the spend caps, as a list of terms with a small bar
 * under each cap. All amounts come ready-made from the preview and share one unit, which lets the
 * bars use them directly as lengths. What is left of a cap is shown as given, not worked out here.
 */
import type { ReactNode } from 'react';
import type { PaidPreview } from '#shared/daemon-registry/paid-preview.ts';
import { formatTimestamp } from '../format/dates.ts';
import { formatMicros } from '../format/money.ts';
import { Figure } from '../pieces/figure.tsx';
import styles from './caps.module.css';

/** What a run costs at most, and what it would take of each spend cap. */
export function Caps({ preview }: { preview: PaidPreview }) {
  // Called `run` from here on because the same amount is drawn in every bar.
  const { estimatedMicros: run, expiresAt, caps } = preview;
  const { runCapMicros, dailyCapMicros, dailySpentMicros, dailyRemainingMicros } = caps;
  // A null site cap means there is none. With a cap, the row has a bar, and an unknown spend is
  // drawn as 0; without one, the row shows only the spend; if that is null too, the row is left
  // out.
  const { siteMonthlyCapMicros, siteMonthSpentMicros, siteMonthlyRemainingMicros } = caps;
  return (
    <dl className={styles.caps}>
      <Row name="Estimate">
        <Figure complete={false}>{formatMicros(run)}</Figure>
      </Row>
      <Row name="Per-run cap">
        {formatMicros(runCapMicros)}
        <Bar cap={runCapMicros} spent={0} run={run} />
      </Row>
      <Row name="Today (UTC day)">
        {headroom(dailySpentMicros, dailyCapMicros, dailyRemainingMicros)}
        <Bar cap={dailyCapMicros} spent={dailySpentMicros} run={run} />
      </Row>
      {siteMonthlyCapMicros !== null ? (
        <Row name="This site this month">
          {headroom(siteMonthSpentMicros, siteMonthlyCapMicros, siteMonthlyRemainingMicros)}
          <Bar cap={siteMonthlyCapMicros} spent={siteMonthSpentMicros ?? 0} run={run} />
        </Row>
      ) : (
        siteMonthSpentMicros !== null && (
          <Row name="This site this month">
            {formatMicros(siteMonthSpentMicros)} spent · No site cap (the daily cap still applies)
          </Row>
        )
      )}
      <Row name="Price held until">{formatTimestamp(expiresAt)}</Row>
    </dl>
  );
}

function Row({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** Draws what stands above it in figures. */
function Bar({ cap, spent, run }: { cap: number; spent: number; run: number }) {
  // A viewBox of zero width draws nothing, so a cap of 0 still gets width 1. With a cap of
  // 5000000, 1000000 spent and a run of 500000, the second rectangle fills a fifth and the third
  // the next tenth. A run over the cap reaches past the right edge of the viewBox.
  const width = Math.max(1, cap);
  return (
    <svg className={styles.bar} viewBox={`0 0 ${width} 1`} preserveAspectRatio="none" aria-hidden="true">
      <rect width={width} height="1" />
      <rect width={spent} height="1" />
      <rect x={spent} width={run} height="1" />
    </svg>
  );
}

function headroom(spent: number | null, cap: number, left: number | null): string {
  return `${formatMicros(spent)} spent of ${formatMicros(cap)} · ${formatMicros(left)} left`;
}
