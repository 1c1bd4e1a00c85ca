/*
 * Draws the stages of an order with a sign or a number on each and a caption below if there is
 * one. The states come from buildLifecyclePipeline, fed with the order and the build outcome of
 * its submission.
 */
import { Check, CircleX, type LucideIcon, Snowflake, TriangleAlert } from 'lucide-react';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { useSubmission } from '../order-queries.ts';
import { buildLifecyclePipeline, type StageState, statusMeta } from '../order-words.ts';
import styles from './lifecycle-pipeline.module.css';

/**
 * Pending and active have no sign here, so those stages show their number, counted from 1.
 */
const SIGNS: Partial<Record<StageState, LucideIcon>> = { done: Check, warn: TriangleAlert, fail: CircleX };

/** The way of an order from ready to live: a solid line as far as it is proven. */
export function LifecyclePipeline({ order }: { order: WorkOrderItem }) {
  // Undefined until the submission has loaded, or if it has no build; a 'verifying' order then
  // stands at Build instead of Claims.
  const build = useSubmission(order).data?.submission?.build?.outcome;
  const { stages, caption } = buildLifecyclePipeline(order, build);
  const { label, tone } = statusMeta(order.status);
  return (
    <div role="group" className={styles.way} aria-label={`Work Order lifecycle pipeline: ${label}`}>
      <ol>
        {stages.map((stage, index) => {
          // needs_input can also give a 'warn' stage, so the status is checked too: only a freeze
          // gets the snowflake, on the first stage.
          const isHeld = order.status === 'held_freeze' && stage.state === 'warn';
          const Sign = isHeld ? Snowflake : SIGNS[stage.state];
          return (
            <li key={stage.label} data-state={stage.state}>
              <span className={styles.node}>{Sign ? <Sign /> : index + 1}</span>
              <span>{stage.label}</span>
            </li>
          );
        })}
      </ol>
      {caption && (
        <p className="small" data-tone={tone}>
          {caption}
        </p>
      )}
    </div>
  );
}
