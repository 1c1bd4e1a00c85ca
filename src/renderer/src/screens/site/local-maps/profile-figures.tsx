/*
 * Shows the figures of a site's Google Business Profile and offers two ways to bring in new ones:
 * pasted or chosen CSV text, and a sync through the API. A chosen file only fills the text field,
 * so both kinds of CSV go through the same submit. Import and sync run as separate acts and end in
 * a notice. The figures come from the summary call, and what is unknown is shown as a null value
 * with its reason, not as zero.
 */
import { RefreshCw, Upload } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { GbpSummary } from '#shared/daemon-registry/outputs/local-sources.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { FileButton } from '../../../components/pieces/file-button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { TextAreaField } from '../../../components/pieces/text-area-field.tsx';
import { LensError } from '../lens-error.tsx';
import type { LensProps } from '../lenses.ts';
import styles from './profile-figures.module.css';

/**
 * Cuts the list of searches in the order the summary gives them; nothing is sorted here.
 */
const MOST_KEYWORDS = 8;
/**
 * The full span in days that daysOf measures the known days against.
 */
const SUMMED_DAYS = 28;

/** How often people called, asked for the way or opened the site from the business's profile on the map. */
export function ProfileFigures({ siteUid }: LensProps) {
  // Until the first answer the data is undefined, so everything below reads it with ?. and the
  // boxes for the figures are there from the start.
  const summary = useCall('gbp.summary', { siteUid }, { invalidateDomains: ['runs', 'timeline'], siteUid });
  const [isOpen, setOpen] = useState(false);
  const [csvText, setCsvText] = useState('');
  // Kept apart from syncing, so that a running import disables the buttons of the form and a
  // running sync just its own button.
  const act = useAct('GBP CSV import failed.');
  const syncing = useAct('Business Profile sync failed.');
  const notices = useNotices();
  // Before they are read they are as unknown as those that nobody imported.
  const figures = summary.data;

  // Only the name of Google's own file says which days it is of.
  const readFile = (file: File) => act.run(async () => setCsvText(`${file.name}\n${await file.text()}`));

  // Sends the text as it stands in the field, including the line with the file's name that
  // readFile puts on top.
  async function importCsv(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Text of nothing but spaces or line breaks ends here quietly, with no call and no notice.
    if (csvText.trim() === '') return;
    // The order matters when the call fails: the lines after it are then skipped, so the form
    // stays open and the pasted text is still there for another try.
    await act.run(async () => {
      const { rowsImported, searchKeywordsCount } = await invoke('gbp.importCsv', { siteUid, csvText });
      notices.tell(`Imported ${rowsImported} GBP Performance rows (${searchKeywordsCount} keywords).`);
      setCsvText('');
      setOpen(false);
    });
  }

  const sync = () =>
    syncing.run(async () => {
      // The same number as SUMMED_DAYS but written out separately, so changing one leaves the
      // other as it was.
      const { mode, metricsStored, reason } = await invoke('gbp.sync', { siteUid, days: 28 });
      // The answer can come back without an error and still not be from the API. Any other mode is
      // told as a warning, with the given reason or, if that is missing or empty, a general
      // sentence.
      if (mode === 'api') notices.tell(`Synced ${metricsStored} GBP API metrics.`);
      else notices.tell(reason || 'GBP API not linked; CSV baseline active.', { tone: 'warn' });
    });

  // The note needs a date of observation; without one the heading stands alone. In the reviews, ==
  // null catches both an unread summary and a missing count, and a rating that is null is marked
  // on its own while the count is still shown.
  return (
    <Section
      title="Google Business Profile performance"
      note={figures?.observedAt && `${daysOf(figures)} to ${formatCalendarDate(figures.observedAt)}`}
      actions={
        <>
          <Button
            look="quiet"
            size="small"
            icon={Upload}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            Import CSV
          </Button>
          <Button look="quiet" size="small" icon={RefreshCw} disabled={syncing.isBusy} onClick={sync}>
            Sync API
          </Button>
        </>
      }
    >
      {isOpen && (
        <form className={styles.form} onSubmit={importCsv}>
          <TextAreaField
            mono
            rows={4}
            label="Paste GBP Performance CSV export"
            hint="Imported figures cannot be removed later, only replaced by another import for the same days."
            placeholder="Date,Calls,Directions,Website clicks,Search term,Impressions"
            value={csvText}
            onChange={setCsvText}
          />
          <FileButton
            size="small"
            accept=".csv,text/csv"
            fileLabel="GBP Performance CSV file"
            disabled={act.isBusy}
            onChoose={readFile}
          >
            Choose a file
          </FileButton>
          <Button type="submit" size="small" disabled={act.isBusy}>
            Import GBP CSV
          </Button>
          <Button look="quiet" size="small" onClick={() => setOpen(false)}>
            Cancel
          </Button>
        </form>
      )}
      {summary.error && (
        <LensError
          what="the Business Profile figures"
          message={inWords(summary.error)}
          onRetry={summary.reload}
        />
      )}
      <dl className={styles.figures}>
        <Count name="Calls" value={figures?.calls} />
        <Count name="Directions" value={figures?.directions} />
        <Count name="Website Clicks" value={figures?.websiteClicks} />
        <div>
          <dt>Reviews</dt>
          <dd>
            {figures?.reviewsCount == null ? (
              <NullValue reason="No GBP review count recorded" />
            ) : (
              <>
                {figures.avgRating === null ? (
                  <NullValue reason="No GBP rating recorded" />
                ) : (
                  figures.avgRating.toFixed(1)
                )}
                <span className="muted small"> ★ ({figures.reviewsCount})</span>
              </>
            )}
          </dd>
        </div>
      </dl>
      {figures && figures.topKeywords.length > 0 && (
        <>
          <h3 className="strong small">Top GBP Search Queries</h3>
          <ul className={styles.keywords}>
            {figures.topKeywords.slice(0, MOST_KEYWORDS).map(({ keyword, impressions }) => (
              <li key={keyword}>
                {keyword} · <span className="num muted">{formatInt(impressions)}</span>
              </li>
            ))}
          </ul>
        </>
      )}
    </Section>
  );
}

/**
 * A summary that doesn't say how many days are known counts as complete: undefined becomes 28 and
 * gives "28 days".
 */
function daysOf({ knownDays = SUMMED_DAYS }: GbpSummary): string {
  // With 12 known days this gives "12 of 28 days", so that a low figure isn't taken for a full
  // period. From 28 upwards the number stands alone.
  return knownDays < SUMMED_DAYS ? `${knownDays} of ${SUMMED_DAYS} days` : `${knownDays} days`;
}

/**
 * The default turns undefined, as before the summary is read, into null, so one check covers both.
 * A count of 0 is a real figure and is printed.
 */
function Count({ name, value = null }: { name: string; value: number | null | undefined }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{value === null ? <NullValue reason="Import GBP CSV or link API" /> : formatInt(value)}</dd>
    </div>
  );
}
