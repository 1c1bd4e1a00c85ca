/*
 * Shows which AI crawlers a site's robots.txt admits, with the state of Bing Webmaster Tools in
 * the same section's header. One query from the caller feeds both the table and `BingStatus`.
 * `SyncBing` starts a sync, tells the result in a notice and then has that query reloaded, which
 * is how new Bing figures get onto the screen. Values that were not observed are drawn as a
 * `NullValue` with a reason, apart from real zeros and refusals.
 */
import { ShieldCheck } from 'lucide-react';
import type { AiVisibility } from '#bridge/records/ai-visibility.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import type { CallAnswer } from '../../../bridge/use-call.ts';
import { formatCalendarDate, formatTimestamp } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { formatInt, nullText } from '../../../components/format/figures.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../components/pieces/table.tsx';

type Rule = AiVisibility['crawlerRules'][number];

/**
 * Shared by the status and the directive column, so both give the same reason for an unknown rule.
 */
const NO_RULE = 'No robots.txt rule observed';

const COLUMNS: Column<Rule>[] = [
  { id: 'agent', heading: 'Crawler User-Agent', cell: ({ agent }) => <b className="mono">{agent}</b> },
  {
    id: 'status',
    heading: 'Access Status',
    // Unknown has to be ruled out first: the badge knows only allowed and not allowed, and would
    // show an unknown rule as "Blocked".
    cell: ({ status }) =>
      status === 'unknown' ? (
        <NullValue reason={NO_RULE} />
      ) : (
        <StatusBadge
          tone={status === 'allowed' ? 'pass' : 'fail'}
          label={status === 'allowed' ? 'Allowed' : 'Blocked'}
        />
      ),
  },
  {
    id: 'directive',
    heading: 'Matched Directive',
    // Rules that nobody could read allow nothing.
    cell: ({ directive, status }) =>
      directive ??
      (status === 'unknown' ? <NullValue reason={NO_RULE} /> : <span className="muted">Implicit allow</span>),
  },
  {
    id: 'observed',
    heading: 'Observed',
    cell: ({ observedAt }) =>
      observedAt ? formatTimestamp(observedAt) : <NullValue reason="Not checked yet" />,
  },
];

interface CrawlerAccessProps {
  siteUid: string;
  query: CallAnswer<AiVisibility>;
}

/**
 * The agent serves as row key, so it has to be unique among the rules. Until the query has data
 * the table gets no rows, and `instead` holds the text for the failed, the loading and the empty
 * case.
 */
export function CrawlerAccess({ siteUid, query }: CrawlerAccessProps) {
  return (
    <Section
      icon={ShieldCheck}
      title={
        <>
          Which AI crawlers your <code className="mono">robots.txt</code> lets in
        </>
      }
      actions={
        <>
          <BingStatus status={query.data?.bingStatus} />
          <SyncBing siteUid={siteUid} onSynced={query.reload} />
        </>
      }
    >
      <Table
        label="AI crawler access"
        columns={COLUMNS}
        rows={query.data?.crawlerRules ?? []}
        rowKey={({ agent }) => agent}
        instead={emptyListText(
          query,
          'The crawler rules could not be read.',
          'Loading the crawler rules…',
          'Run a Free Snapshot (US$0) to inspect robots.txt AI crawler directives.',
        )}
      />
    </Section>
  );
}

/**
 * A missing status means that nothing was read yet, which is kept apart from "Not linked". The
 * page count is tested by its type and not by truth, so that 0 indexed pages shows as a figure
 * while null or a missing status gives the reason.
 */
function BingStatus({ status }: { status: AiVisibility['bingStatus'] | undefined }) {
  return (
    <span className="small muted num">
      Bing Webmaster Tools:{' '}
      {status ? (
        status.connected ? (
          'Linked'
        ) : (
          'Not linked'
        )
      ) : (
        <NullValue reason="Not read yet" kind="pending" />
      )}
      {' · Indexed pages: '}
      {typeof status?.indexedUrls === 'number' ? (
        formatInt(status.indexedUrls)
      ) : (
        <NullValue reason="Bing has not reported indexed pages yet" />
      )}
      {status?.lastObservedAt && ` (as of ${formatCalendarDate(status.lastObservedAt)})`}
    </span>
  );
}

function SyncBing({ siteUid, onSynced }: { siteUid: string; onSynced: () => void }) {
  const notices = useNotices();
  // The site's id is part of the `on` value, so the value differs from site to site.
  const { run } = useAct('Bing Webmaster Tools sync failed.', { on: `bing ${siteUid}` });
  const sync = () =>
    run(async () => {
      // A sync that didn't take place comes back as an ordinary answer with `synced` false. It is
      // told as a warning with the given reason, or with the hint about the API key when the
      // reason is missing or empty. A call that throws gets as far as neither the notice nor the
      // reload.
      const { synced, reason, clicks, indexedPages } = await invoke('bing.sync', { siteUid });
      notices.tell(
        synced
          ? `Bing Webmaster Tools synced: ${nullText(clicks, formatInt)} clicks · ${nullText(indexedPages, formatInt)} indexed pages.`
          : reason || 'Bing Webmaster Tools was not synced: add its API key in Settings.',
        synced ? {} : { tone: 'warn' },
      );
      // Runs after both outcomes, so the header also catches up when the answer was that nothing
      // was synced.
      onSynced();
    });
  return (
    <Button size="small" onClick={sync}>
      Sync Bing Webmaster Tools (US$0)
    </Button>
  );
}
