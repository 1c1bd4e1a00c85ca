/*
 * Lists the AI Overviews seen for a site's search queries and offers a price for a new check. The
 * observations come from the caller's query, while the price is local state filled by a dry run.
 * While a price is held, `OverviewPrice` shows it above the table and takes over the confirming,
 * and closing it clears the state. Pricing runs through `useProvider`, whose `isBusy` disables the
 * button in the meantime.
 */
import { useState } from 'react';
import type { AiVisibility } from '#bridge/records/ai-visibility.ts';
import type { DfsDryRun } from '#bridge/records/dfs-dry-run.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { emptyListText } from '../../../../components/format/empty-list-text.ts';
import { plural } from '../../../../components/format/figures.ts';
import { formatMicros } from '../../../../components/format/money.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { useProvider } from '../use-provider.ts';
import styles from './ai-overviews.module.css';
import { OverviewPrice } from './overview-price.tsx';

type Observation = AiVisibility['aioObservations'][number];

const COLUMNS: Column<Observation>[] = [
  { id: 'query', heading: 'Query', cell: ({ query }) => <b className="strong">{query}</b> },
  { id: 'observed', heading: 'Observed', cell: ({ observedDate }) => formatCalendarDate(observedDate) },
  {
    id: 'present',
    heading: 'AIO Present',
    // Null means that the run didn't look for an overview, which is a different thing from having
    // looked and found none.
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
    // False is a finding: the overview was read and the site wasn't in it. Null has no such
    // finding, and its reason depends on whether an overview was present.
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
    // A position of 3 reads "#3". Null is a result outside the top ten and gets words in place of
    // a number.
    cell: ({ rankPos }) => (rankPos === null ? <NullValue reason="Not in Top 10" /> : `#${rankPos}`),
  },
  { id: 'cost', heading: 'Cost', figure: true, cell: ({ costMicros }) => formatMicros(costMicros) },
];

interface AiOverviewsProps {
  siteUid: string;
  query: CallAnswer<AiVisibility>;
}

export function AiOverviews({ siteUid, query }: AiOverviewsProps) {
  const { run, isBusy } = useProvider(siteUid);
  // Null while no price has been asked for or after it was closed.
  const [price, setPrice] = useState<DfsDryRun | null>(null);
  // Also 0 while the data is still loading, which keeps the button disabled until the queries are
  // known. The hint about missing queries tests `query.data` as well, so it doesn't appear during
  // loading.
  const tracked = query.data?.trackedSerpQueries.length ?? 0;
  // The price is set only once the answer is in. If the call fails, a price already on the screen
  // stays as it was.
  const askPrice = () =>
    run(async () => {
      // `dryRun` makes this a question about the price. Without it the same command would ask for
      // the check itself.
      setPrice(await invoke('runs.dfs', { siteUid, command: 'serp_aio', mode: 'queued', dryRun: true }));
    });
  return (
    <Section
      title="Google AI Overviews seen in search results"
      actions={
        <>
          {query.data && tracked === 0 && (
            <span className="small muted">
              No tracked search queries. Add them in Settings › Profile and data sources.
            </span>
          )}
          <Button
            size="small"
            tip="Asks the daemon for the exact price before anything is sent"
            disabled={isBusy || tracked === 0}
            onClick={askPrice}
          >
            Price a search results and AI Overview check
            {tracked > 0 && ` (${plural(tracked, 'query', 'queries')})`}
          </Button>
        </>
      }
    >
      {price && (
        <div className={styles.priced}>
          <OverviewPrice price={price} onClose={() => setPrice(null)} />
        </div>
      )}
      <Table
        label="Search results with an AI Overview"
        columns={COLUMNS}
        rows={query.data?.aioObservations ?? []}
        rowKey={({ id }) => id}
        instead={emptyListText(
          query,
          'The AI Overview checks could not be read.',
          'Loading the AI Overview checks…',
          'No AI Overviews seen yet. Price a check above before you run one.',
        )}
      />
    </Section>
  );
}
