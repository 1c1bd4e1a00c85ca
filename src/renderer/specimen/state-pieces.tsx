/*
 * Holds four states still, side by side: loading, empty, failed and stale. Fixed props bring each
 * about, and nothing is fetched. Loading and failed come from the same `Answer`: a query with
 * neither data nor error is still loading, and one with an error has failed.
 */
import { Plus } from 'lucide-react';
import { MINUTE_MS } from '#shared/durations.ts';
import { Answer } from '#window/components/pieces/answer.tsx';
import { Button } from '#window/components/pieces/button.tsx';
import { Figure } from '#window/components/pieces/figure.tsx';
import { Columns, Section } from '#window/components/pieces/section.tsx';
import { EmptyState } from '#window/components/pieces/section-state.tsx';
import { StaleNote } from '#window/components/pieces/stale-note.tsx';
import styles from './specimen.module.css';

/**
 * Asking again changes nothing, so the loading and failed examples stay as they are.
 */
const reload = () => {};
const locked = { message: 'The store is locked by a backup.', next: 'Nothing is lost.' };

/**
 * The stale time is counted back from the moment of rendering, so it is 32 minutes old whenever
 * the page is opened.
 */
export function StatePieces() {
  return (
    <Columns className={styles.four}>
      <Section title="Loading">
        <Answer<string> query={{ reload }} unread="">
          {String}
        </Answer>
      </Section>
      <Section title="Empty">
        <EmptyState
          title="No releases logged yet"
          action={
            <Button size="small" icon={Plus}>
              Log Release
            </Button>
          }
        >
          Log a release to mark it on the timeline and compare the weeks before and after it.
        </EmptyState>
      </Section>
      <Section title="Failed">
        <Answer<string> query={{ error: locked, reload }} unread="The release log could not be read">
          {String}
        </Answer>
      </Section>
      <Section title="Stale">
        <div>
          <Figure complete={false}>1,778</Figure>
        </div>
        <p className="muted">clicks in 28 days</p>
        <StaleNote since={new Date(Date.now() - 32 * MINUTE_MS)} />
      </Section>
    </Columns>
  );
}
