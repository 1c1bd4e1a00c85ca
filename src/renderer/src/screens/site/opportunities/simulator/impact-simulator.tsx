/*
 * Compares what a group of pages would bring at several target positions. Two pieces of state
 * drive it, the chosen position and the set of selected URLs; the cohort and the target are
 * derived from them on render. TargetChoice changes the position and PageChoice the selection, and
 * both read the same cohort, so their totals agree. Where the cohort has no impressions, a
 * sentence with the reason replaces the targets.
 */
import { useMemo, useState } from 'react';
import { type ImpactTarget, impactCohort, type RadarPage } from '#shared/search/impact-model.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { MethodNote } from '../../method-note.tsx';
import type { ImpactScope } from './impact-plan.ts';
import styles from './impact-simulator.module.css';
import { available, PageChoice } from './page-choice.tsx';
import { TargetChoice } from './target-choice.tsx';

interface ImpactSimulatorProps extends ImpactScope {
  pages: readonly RadarPage[];
  /** At least one */
  targets: readonly ImpactTarget[];
  initialPosition: number;
}

/** What several pages together would bring at a better position. No search counts twice, and no frozen page at all. */
export function ImpactSimulator({ pages, targets, initialPosition, ...scope }: ImpactSimulatorProps) {
  const [position, setPosition] = useState(initialPosition);
  // Computed on the first render and not again: when pages change later, the selection stays as it
  // was, and a page that is new to the list starts unselected.
  const [selection, setSelection] = useState(() => available(pages));
  const cohort = useMemo(() => impactCohort(pages, selection), [pages, selection]);
  // The state holds a position, not a target, so new target objects are picked up by their
  // position. If none has it, the first target is used.
  const target = targets.find((each) => each.position === position) ?? targets[0]!;
  const { finalDays, minImpressions, minCtrSample } = scope.report;

  // Stands after the hooks because React needs the same hooks to run on each render, with or
  // without pages.
  if (pages.length === 0) {
    return <p role="status">No pages just outside the top ten match this filter.</p>;
  }
  return (
    <>
      <div className={styles.simulator}>
        <div className={styles.overview}>
          {cohort.impressions > 0 ? (
            <TargetChoice
              cohort={cohort}
              targets={targets}
              target={target}
              scope={scope}
              onChange={setPosition}
            />
          ) : (
            <p role="status">{whyNoEstimate(pages.length - cohort.frozen, cohort.contributions.length)}</p>
          )}
        </div>
        <PageChoice
          pages={pages}
          cohort={cohort}
          target={target}
          property={scope.property}
          selection={selection}
          onChange={setSelection}
        />
      </div>
      <MethodNote summary="How the simulator works">
        <p>
          The comparison uses {finalDays} final days of worldwide Search Console results. Each query and page
          pair must average worse than position 10 and no worse than 20, with at least {minImpressions}{' '}
          impressions per 28 days. Recognised brand queries and frozen pages are excluded. Filters narrow both
          totals.
        </p>
        <p>
          Modelled clicks equal the included impressions multiplied by the target CTR. Changes compare this
          with observed clicks, including any decrease. The mark in each bar shows observed clicks. Totals use
          unrounded values.
        </p>
        <p>
          Site rates use at least {formatInt(minCtrSample)} non-brand impressions at the rounded position
          across the site. Otherwise Drumel uses its assumed rate. Competition, changes in demand and ranking
          likelihood are outside the model.
        </p>
      </MethodNote>
    </>
  );
}

/**
 * Called when the cohort has no impressions. Held pages are checked first, as nothing can be
 * selected then either. With two eligible pages and both selected, the first two checks fail, and
 * what remains is that their queries overlap.
 */
function whyNoEstimate(eligible: number, selected: number): string {
  if (eligible === 0) return 'Every page is on hold. Estimates exclude frozen pages.';
  if (selected === 0) return 'Select a page to compare target positions.';
  return 'All selected queries overlap. Choose one page per query to see a comparison.';
}
