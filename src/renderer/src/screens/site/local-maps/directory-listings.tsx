/*
 * Shows what is known of each directory that names the business: its HTTP status, whether name,
 * address and phone match, and when that was verified. The rows come from one bridge call, and
 * while there are none, the table shows a text chosen from the state of that call. The button runs
 * a separate check through the bridge and reports only the count it answers with, so the figures
 * in the table come from the listing call and never straight from the check.
 */
import { Globe } from 'lucide-react';
import type { DirectoryProfile } from '#bridge/calls/local-sources-calls.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { httpTone } from '../../../components/format/http-tone.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../components/pieces/table.tsx';
import type { LensProps } from '../lenses.ts';
import styles from './directory-listings.module.css';

/**
 * In the last three columns null means that nothing has been looked up, which each cell words as
 * such instead of showing a failure.
 */
const COLUMNS: readonly Column<DirectoryProfile>[] = [
  {
    id: 'directory',
    heading: 'Directory',
    cell: ({ directory_name, notes }) => (
      <div className={notes ? styles.noted : undefined}>
        <b className="strong">{directory_name}</b>
        {notes && <p className="small muted">{notes}</p>}
      </div>
    ),
  },
  {
    id: 'http',
    heading: 'HTTP',
    figure: true,
    // Compared with null instead of tested for truth, so that a status of 0 would still be shown
    // as a status.
    cell: ({ http_status: status }) =>
      status === null ? (
        <NullValue reason="Unchecked" />
      ) : (
        <StatusBadge tone={httpTone(status)} icon="none" label={status} />
      ),
  },
  {
    id: 'nap',
    heading: 'NAP Match',
    tip: 'Whether name, address and phone are those of the business',
    // Three outcomes: null is unverified, true passes and false fails. A plain truth test would
    // show an unverified profile as a mismatch.
    cell: ({ nap_match: matches }) =>
      matches === null ? (
        <NullValue reason="Not verified yet" />
      ) : (
        <StatusBadge tone={matches ? 'pass' : 'fail'} label={matches ? 'NAP Verified' : 'NAP Mismatch'} />
      ),
  },
  {
    id: 'verified',
    heading: 'Verified',
    cell: ({ verified_at: at }) =>
      at === null ? (
        <NullValue reason="Not verified yet" />
      ) : (
        <span className="num muted">{formatTimestamp(at)}</span>
      ),
  },
];

/**
 * Used for the button and within the text of the empty table, so that the text names the button
 * exactly as it reads.
 */
const VERIFY = 'Verify Directories (US$0)';
/**
 * Said in two places: in the empty table, and in the warning when a check found nothing to look
 * at.
 */
const ORIGIN = 'They are found by links to them on the home or contact page of the site.';

/** Whether directories can be reached and name the business as it is. */
export function DirectoryListings({ siteUid }: LensProps) {
  const listings = useCall('directories.list', { siteUid }, { invalidateDomains: ['runs'], siteUid });
  const { run, isBusy } = useAct('Directory Radar check failed.');
  const notices = useNotices();
  // If the call rejects, neither notice is told; the error goes to the act, which holds the
  // failure text.
  const check = () =>
    run(async () => {
      const { checked } = await invoke('directories.check', { siteUid });
      // A check that succeeds may still have covered nothing. Zero gets a warning that says where
      // profiles come from, as "across 0 profiles" would read like a success.
      if (checked > 0) {
        notices.tell(`Verified HTTP status & NAP consistency across ${checked} directory profile(s).`);
      } else {
        notices.tell(`No directory profile could be checked. ${ORIGIN}`, { tone: 'warn' });
      }
    });
  return (
    <Section
      icon={Globe}
      title="HTTP-Verified Directory Radar (NAP)"
      actions={
        <Button look="quiet" size="small" disabled={isBusy} onClick={check}>
          {VERIFY}
        </Button>
      }
    >
      <Table
        label="Directory listings"
        columns={COLUMNS}
        rows={listings.data?.profiles ?? []}
        rowKey={({ id }) => id}
        instead={emptyListText(
          listings,
          'The directory checks could not be read.',
          'Loading the directory checks…',
          <>
            No directory profiles checked yet. {ORIGIN} Click <b className="strong">{VERIFY}</b> to check live
            HTTP & NAP consistency.
          </>,
        )}
      />
    </Section>
  );
}
