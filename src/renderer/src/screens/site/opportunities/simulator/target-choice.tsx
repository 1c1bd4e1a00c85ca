/*
 * Shows the cohort's observed and modelled clicks for the current target, then a button for each
 * target with its rate, bar and change. The estimates are worked out on each render from the same
 * cohort. A click reports a position to the parent, which finds the target for it and passes it
 * back. The copied plan is built from the same cohort and targets as the screen.
 */
import { ArrowRight } from 'lucide-react';
import { type Cohort, type ImpactTarget, impactEstimate } from '#shared/search/impact-model.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import rowChoice from '../../row-choice.module.css';
import { CopyPlan } from './copy-plan.tsx';
import { type ImpactScope, impactPlan } from './impact-plan.ts';
import styles from './impact-simulator.module.css';
import { impactChange, impactClicks, impactRate, impactSource } from './impact-words.ts';

interface TargetChoiceProps {
  /** With impressions */
  cohort: Cohort;
  /**
   * Must contain the current target as the same object, since the pressed button is found by
   * identity.
   */
  targets: readonly ImpactTarget[];
  target: ImpactTarget;
  scope: ImpactScope;
  onChange(position: number): void;
}

/** The chosen pages at each target position, the current one in large. */
export function TargetChoice({ cohort, targets, target, scope, onChange }: TargetChoiceProps) {
  const { clicks, impressions } = cohort;
  // Relies on the cohort having impressions, which the parent checks before rendering this.
  const { modelled, change } = impactEstimate(cohort, target)!;
  // One scale for all targets, so that their bars can be compared.
  const scale = Math.max(clicks, ...targets.map(({ ctr }) => impressions * ctr), 0.0001);
  const share = (value: number) => `${(value / scale) * 100}%`;
  // CopyPlan is keyed by position, so another target mounts it afresh and clears its "copied" and
  // manual states. A new selection leaves it mounted.
  return (
    <>
      <div className={styles.answer} aria-live="polite" aria-atomic="true">
        <p className="muted">
          Clicks over {scope.report.windowDays} days at position {target.position}
        </p>
        <p>
          <span>
            <span className="unseen">Observed </span>
            {formatInt(clicks)}
          </span>
          <ArrowRight />
          <strong>
            <span className="unseen">Modelled </span>
            {impactClicks(modelled)}
          </strong>
          <Change value={change} />
        </p>
      </div>
      <div role="group" aria-label="Choose a target position" className={styles.targets}>
        <p aria-hidden="true">
          <span>Target</span>
          <span>CTR</span>
          <span />
          <span>Clicks</span>
          <span>Change</span>
        </p>
        {targets.map((each) => {
          const { position, ctr, sample } = each;
          const estimate = impactEstimate(cohort, each)!;
          // Used in the visible cells and in the aria-label, which replaces the button's content
          // for screen readers, so both give the same figures.
          const [rate, clicksThere] = [impactRate(ctr), impactClicks(estimate.modelled)];
          return (
            <button
              key={position}
              type="button"
              className={rowChoice.row}
              aria-pressed={each === target}
              aria-label={`Position ${position}, ${rate} CTR, ${impactSource(each)}, ${clicksThere} clicks, change ${impactChange(estimate.change)}`}
              onClick={() => onChange(position)}
            >
              <b className="strong">Pos. {position}</b>
              <span>
                {rate} <small>{sample === null ? 'Assumed' : 'Site'}</small>
              </span>
              <span className={styles.bar} aria-hidden="true">
                <i style={{ width: share(estimate.modelled) }} />
                <u style={{ left: share(clicks) }} />
              </span>
              <span>{clicksThere}</span>
              <Change value={estimate.change} />
            </button>
          );
        })}
      </div>
      <p className="small muted num">
        Current CTR {impactRate(clicks / impressions)} · Target {impactRate(target.ctr)} (
        {impactSource(target)}
        ).{change === 0 && ' Both rates match.'}
        {change < 0 && ' Your current rate is higher.'}
      </p>
      <CopyPlan key={target.position} getPlan={() => impactPlan(scope, cohort, targets, target)} />
    </>
  );
}

export function Change({ value }: { value: number }) {
  // Zero gets no class, as it is neither a gain nor a loss. The sign is part of the text, so the
  // direction does not depend on styling alone.
  return <b className={value < 0 ? 'down' : value > 0 ? 'up' : undefined}>{impactChange(value)}</b>;
}
