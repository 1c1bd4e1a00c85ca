/*
 * Draws the table of search queries that were checked for an AI Overview, one row for each
 * observation in the answer it is given. It asks for nothing itself: the caller passes the call's
 * state, and the same `query` yields the rows, the hint above them and the text shown instead of
 * an empty table. Several columns tell null apart from false, so a check that gave no result is
 * not shown as a negative one.
 */
import type { AiVisibility } from '#bridge/records/ai-visibility.ts';
import type { CallAnswer } from '../../../bridge/use-call.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { formatMicros } from '../../../components/format/money.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../components/pieces/table.tsx';

type Observation = AiVisibility['aioObservations'][number];

const COLUMNS: Column<Observation>[] = [
  { id: 'query', heading: 'Query', cell: ({ query }) => <b className="strong">{query}</b> },
  { id: 'observed', heading: 'Observed', cell: ({ observedDate }) => formatCalendarDate(observedDate) },
  {
    id: 'present',
    heading: 'AIO Present',
    // Three outcomes: null means the run did not check, while true and false are both results of a
    // check.
    cell: ({ aioPresent }) =>
      aioPresent === null ? (
        <NullValue reason="AIO check not enabled on run" />
      ) : (
        <StatusBadge tone={aioPresent ? 'data' : 'neutral'} label={aioPresent ? 'Present' : 'Absent'} />
      ),
  },
  {
    id: 'cited',
    heading: 'Site Cited',
    // Null is no "Not Cited": the reason shown then depends on whether an overview was present.
    cell: ({ aioCited, aioPresent }) =>
      aioCited === null ? (
        <NullValue reason={aioPresent ? 'The AI Overview could not be read' : 'No AIO present'} />
      ) : (
        <StatusBadge tone={aioCited ? 'pass' : 'warn'} label={aioCited ? 'Cited' : 'Not Cited'} />
      ),
  },
  {
    id: 'rank',
    heading: 'Organic Rank',
    figure: true,
    // A rank of 4 is shown as "#4"; null gets a reason in place of a number.
    cell: ({ rankPos }) => (rankPos === null ? <NullValue reason="Not in Top 10" /> : `#${rankPos}`),
  },
  { id: 'cost', heading: 'Cost', figure: true, cell: ({ costMicros }) => formatMicros(costMicros) },
];

export function AiOverviews({ query }: { query: CallAnswer<AiVisibility> }) {
  // The hint needs data with an empty list of tracked queries. Before the data is there, the
  // comparison is undefined === 0, which is false, so nothing is claimed too early.
  return (
    <Section
      title="Google AI Overviews seen in search results"
      actions={
        query.data?.trackedSerpQueries.length === 0 && (
          <span className="small muted">
            No tracked search queries. Add them in Settings, Profile & Capabilities.
          </span>
        )
      }
    >
      <Table
        label="Search results with an AI Overview"
        columns={COLUMNS}
        rows={query.data?.aioObservations ?? []}
        rowKey={({ id }) => id}
        instead={emptyListText(
          query,
          'The AI Overview checks could not be read.',
          'Loading the AI Overview checks…',
          'No AI Overviews seen yet.',
        )}
      />
    </Section>
  );
}
