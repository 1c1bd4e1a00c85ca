/*
 * Shows how many sites are in each health state, as a proportional bar and as a row of toggle
 * buttons, and lets either set the health filter. It holds no state: a choice goes out through
 * `onFilter` and comes back as `filter`. While the health is loading or unavailable a message
 * takes the place of the counts, in the latter case with a way to retry.
 */
import type { SiteHealthState } from '#shared/inbox/inbox-vocabulary.ts';
import { SITE_HEALTH_LABELS } from '#shared/inbox/site-health.ts';
import { sum } from '#shared/sum.ts';
import { formatInt, plural } from '../../../components/format/figures.ts';
import { Button, LinkButton } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { HealthBadge } from '../../../components/site/health-badge.tsx';
import styles from './health-filters.module.css';
import type { PortfolioOverviewProps } from './portfolio-overview.tsx';

/**
 * Picked from the overview's props, which hands them down by spreading, so the names and types on
 * both sides stay the same.
 */
type HealthFiltersProps = Pick<
  PortfolioOverviewProps,
  'counts' | 'filter' | 'onFilter' | 'loading' | 'unavailable' | 'onRetry'
>;

/**
 * The order of both the bar and the buttons. The type does not demand completeness: a state added
 * to SiteHealthState but not here would count in the total and yet have no button.
 */
const STATES: readonly SiteHealthState[] = ['stopped', 'attention', 'ok', 'unknown'];

/** How many sites are in each state. Pressing one shows only these. */
export function HealthFilters({
  counts,
  filter,
  onFilter,
  loading,
  unavailable,
  onRetry,
}: HealthFiltersProps) {
  // Counts mean nothing before the health is read: `selectPortfolio` takes a site without an entry
  // as unknown, so the whole portfolio would seem to be in that state.
  const isKnown = !loading && !unavailable;
  // Pressing the chosen state releases it: with 'stopped' chosen, 'stopped' gives 'all' and 'ok'
  // gives 'ok'. That is why the button of a chosen state stays enabled at a count of 0; disabled,
  // it could not be released.
  const choose = (state: SiteHealthState) => onFilter(state === filter ? 'all' : state);
  return (
    <Section
      aria-label="Filter by site health"
      className={styles.health}
      title="Site health"
      actions={
        isKnown &&
        (filter === 'all' ? (
          <span className="muted">{plural(sum(Object.values(counts)), 'site')}</span>
        ) : (
          <LinkButton onClick={() => onFilter('all')}>Show all</LinkButton>
        ))
      }
    >
      {loading && <p className="muted">Checking site health…</p>}
      {unavailable && (
        <p className={styles.unread}>
          Site health is unavailable.
          <Button size="small" onClick={onRetry}>
            Retry
          </Button>
        </p>
      )}
      {isKnown && (
        <>
          <div className={styles.spread} aria-hidden>
            {STATES.filter((state) => counts[state] > 0).map((state) => (
              // biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for the mouse; the buttons follow.
              // biome-ignore lint/a11y/useKeyWithClickEvents: as above.
              <span
                key={state}
                data-state={state}
                data-chosen={state === filter ? '' : undefined}
                style={{ flexGrow: counts[state] }}
                onClick={() => choose(state)}
                {...tip(`${SITE_HEALTH_LABELS[state]} · ${plural(counts[state], 'site')}`)}
              />
            ))}
          </div>
          <div className={styles.states}>
            {STATES.map((state) => (
              <button
                key={state}
                type="button"
                aria-label={`${SITE_HEALTH_LABELS[state]}, ${plural(counts[state], 'site')}`}
                aria-pressed={state === filter}
                disabled={counts[state] === 0 && state !== filter}
                onClick={() => choose(state)}
              >
                <HealthBadge state={state} />
                <span className="num">{formatInt(counts[state])}</span>
              </button>
            ))}
          </div>
        </>
      )}
    </Section>
  );
}
