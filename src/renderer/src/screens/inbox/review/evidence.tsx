/*
 * Lays out one review from its source and headline down to the next step. The wording comes ready
 * from the review, and the component mainly chooses which optional parts appear: the date, the
 * confidence, the click comparisons and the end of a freeze. Each period that is there goes to a
 * Comparison of its own.
 */
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import { upperFirst } from '#shared/key-to-words.ts';
import { formatCalendarDate, formatObservedAt } from '../../../components/format/dates.ts';
import { Comparison } from './comparison.tsx';
import styles from './evidence.module.css';

/** What the review found, what it rests on, and what to do about it. */
export function Evidence({ review }: { review: OpportunityReview }) {
  const { url, through, confidence, week, longer, state, freezeUntil } = review;
  // The length in days of the comparison that is absent: a week alone gives 28, the longer period
  // alone gives 7, and both together give null. With neither it is 7 too, but the figure whose
  // caption would say so isn't rendered then.
  const missing = week && longer ? null : week ? 28 : 7;
  return (
    <>
      <p className={`small muted ${styles.source}`}>
        <bdi>{url?.replace(/^https?:\/\//, '') ?? review.domain}</bdi>
        {through && <span>Through {formatCalendarDate(through)} · Pacific time</span>}
      </p>
      <h3 className="head" aria-live="polite">
        {review.headline}
      </h3>
      <p className="prose">
        {confidence !== 'unknown' && <b className="strong">{upperFirst(confidence)} confidence · </b>}
        {review.reason}
      </p>
      {(week || longer) && (
        <figure className={styles.figure}>
          <figcaption className="small muted">
            Worldwide page clicks · Google Search Console
            {missing && ` · No matching ${missing}-day comparison`}
          </figcaption>
          {week && <Comparison days={7} period={week} />}
          {longer && <Comparison days={28} period={longer} />}
        </figure>
      )}
      <dl className={styles.steps}>
        <div>
          <dt>Next step</dt>
          <dd>{review.next}</dd>
        </div>
        <div>
          <dt>{state === 'investigate' ? 'How to verify' : 'What to watch'}</dt>
          <dd>{review.verify}</dd>
        </div>
      </dl>
      {freezeUntil && <p className={styles.frozen}>Frozen until {formatObservedAt(freezeUntil)}</p>}
    </>
  );
}
