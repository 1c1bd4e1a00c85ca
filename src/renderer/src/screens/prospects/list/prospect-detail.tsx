/*
 * Lays out the details of the selected prospect: its results, the pitch, the date to decide, and
 * the ways to promote or remove it. The results come from the same summary as the table row and
 * largely use the same value components, so the two read alike. On opening, focus moves to the
 * heading. Closing, promotion and removal are reported upwards through callbacks, as the list owns
 * the selection.
 */
import { X } from 'lucide-react';
import { useEffect, useId, useRef } from 'react';
import type { ProspectSummary } from '#bridge/calls/prospect-calls.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Columns, Section } from '../../../components/pieces/section.tsx';
import { Term, TermList } from '../../../components/pieces/term-list.tsx';
import { RemoveSiteCard } from '../../../components/site-removal/remove-site-card.tsx';
import { PitchOpenButtons } from './pitch-open-buttons.tsx';
import { Promotion } from './promotion.tsx';
import styles from './prospect-detail.module.css';
import { AioValue, DecideByValue, LastTeardown, LcpValue, MapsValue, NOT_FETCHED } from './result-values.tsx';

interface ProspectDetailProps {
  /** For the button that opens it. */
  id: string;
  /**
   * The list passes the newest copy it has, so the results change in place after a reload; during
   * a removal it may be the copy kept at the start.
   */
  prospect: ProspectSummary;
  onClose: () => void;
  onPromoted: (siteUid: string) => void;
  /**
   * The list answers by keeping these details mounted after the prospect has left its rows;
   * otherwise the removal card would go away before it could call onRemoved.
   */
  onRemovalStart: () => void;
  /** With what became of the site, in a few sentences. */
  onRemoved: (summary: string) => void;
}

/** What was found of one prospect, and what can become of it. */
export function ProspectDetail({ id, prospect, onClose, onPromoted, ...removal }: ProspectDetailProps) {
  const { site } = prospect;
  const headingId = useId();
  const heading = useRef<HTMLHeadingElement>(null);
  // Runs on mount only. The list keys this component by site uid, so choosing another prospect
  // mounts it anew and moves focus again, while a reload of the same one leaves focus alone.
  useEffect(() => {
    // The browser's own scrolling on focus is turned off, so that only the next line decides where
    // the heading ends up: at the top of the view.
    heading.current?.focus({ preventScroll: true });
    heading.current?.scrollIntoView({ block: 'start' });
  }, []);
  return (
    <section id={id} aria-labelledby={headingId} className={styles.detail}>
      <header>
        <h3 ref={heading} id={headingId} tabIndex={-1} className="head">
          {site.name} <span className="muted">{site.domain}</span>
        </h3>
        <Button look="quiet" size="small" icon={X} data-offline-ok="" onClick={onClose}>
          Close details
        </Button>
      </header>
      <Columns>
        <Section level={3} title="Results" className={styles.results}>
          <TermList>
            <Term name="Home page">
              {prospect.httpStatus === null ? (
                <NullValue reason={NOT_FETCHED} />
              ) : (
                `HTTP ${prospect.httpStatus}`
              )}
            </Term>
            <Term name="Mobile LCP">
              <LcpValue ms={prospect.psiMobileLcpMs} />
            </Term>
            <Term name="Maps top 3">
              <MapsValue top3={prospect.mapsTop3Count} total={prospect.mapsTotalPins} />
            </Term>
            <Term name="AI Overview citations">
              <AioValue count={prospect.aioCitedCount} />
            </Term>
            <Term name="Last teardown">
              <LastTeardown at={prospect.lastRunAt} />
            </Term>
            <Term name="Pitch">
              <PitchOpenButtons prospect={prospect} />
            </Term>
            <Term name="Date to decide">
              <DecideByValue prospect={prospect} />
            </Term>
          </TermList>
        </Section>
        <div className={styles.next}>
          <Section level={3} title="How long it is kept">
            <p className="prose">
              Added {formatTimestamp(site.created_at)}. A prospect gets a date to decide on it, 30 days after
              its first teardown. When the date passes, the Inbox reminds you. Drumel never deletes a prospect
              on its own: it stays, with everything collected for it, until you promote or remove it here.
            </p>
          </Section>
          <Promotion site={site} onPromoted={onPromoted} />
        </div>
      </Columns>
      <RemoveSiteCard
        siteUid={site.site_uid}
        onStart={removal.onRemovalStart}
        onRemoved={removal.onRemoved}
      />
    </section>
  );
}
