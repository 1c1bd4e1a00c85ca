/*
 * Shows what is known of an order's deployment and, while none is recorded and the order allows
 * it, a form to enter the day. The typed day lives here until it is submitted; the parent records
 * it through onConfirm and hands back a changed order. Once that order carries a deployment, the
 * form gives way to the recorded date.
 */
import { type FormEvent, useState } from 'react';
import { addDays } from '#shared/calendar-day.ts';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { formatCalendarDate, formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import styles from './evidence.module.css';

/** Work is mostly live after it was ordered. In January, last year's number is soon typed, and nobody could put it right. */
const MOST_DAYS_EARLY = 90;

interface DeploymentStepProps {
  order: TrailOrder;
  disabled: boolean;
  /**
   * Changes the button's wording alone; what blocks input is disabled, so the parent has to set
   * both while it records.
   */
  pending: boolean;
  /**
   * Called with a non-empty day as the date input gives it, YYYY-MM-DD.
   */
  onConfirm: (date: string) => void;
}

/** On which day the change went live: only the owner knows. */
export function DeploymentStep({ order, disabled, pending, onConfirm }: DeploymentStepProps) {
  const { deployment, release, mergeCommit, canConfirm } = order;
  // A date input reports an empty string until the day is complete, so empty stands for nothing
  // usable yet.
  const [date, setDate] = useState('');
  // Without preventDefault the browser would submit the form itself and reload the window. The
  // date is tested here too, as a form can be submitted by other means than its button.
  function submit(event: FormEvent) {
    event.preventDefault();
    if (date) onConfirm(date);
  }
  // The earliest day offered counts back from the day part of createdAt. An order created on
  // 2026-01-10 gives 2025-10-12, so 2025-01-12, typed with last year's number, falls before it.
  return (
    <div className={styles.sides}>
      <div>
        <h3 className="head">
          {deployment ? `Deployed ${formatCalendarDate(deployment.date)}` : 'Deployment unconfirmed'}
        </h3>
        {release && (
          <p>
            {release.label} · Release #{release.id} · {formatCalendarDate(release.date)}
          </p>
        )}
        {mergeCommit ? (
          <p>
            Merged commit <span className="mono">{mergeCommit}</span>
          </p>
        ) : (
          <p>No merge commit recorded.</p>
        )}
        {deployment && <p className="muted">Confirmed {formatTimestamp(deployment.confirmedAt)}</p>}
        {!deployment && !canConfirm && <p>Deployment confirmation is unavailable for this work order.</p>}
      </div>
      {!deployment && canConfirm && (
        <form className={styles.asks} aria-label="Confirm deployment" onSubmit={submit}>
          <p>
            Check your deployment log. Enter the day this change reached the live site in the site’s time
            zone.
          </p>
          <p className="small muted">
            {release
              ? 'A new date moves an eligible linked release and may extend its active freeze.'
              : 'This creates a release and starts a 14-day route freeze from that date.'}{' '}
            A release cannot be changed or removed later.
          </p>
          <div className={styles.line}>
            <TextField
              label="Deployment date"
              type="date"
              required
              min={addDays(order.createdAt.slice(0, 10), -MOST_DAYS_EARLY)}
              disabled={disabled}
              value={date}
              onChange={setDate}
            />
            <Button type="submit" look="primary" disabled={disabled || !date}>
              {pending ? 'Confirming…' : 'Confirm deployment'}
            </Button>
          </div>
        </form>
      )}
    </div>
  );
}
