/*
 * Draws one row for each prospect, with its latest results and a button to open its site. The name
 * is a disclosure button: it reports the site uid, the owner of the list changes the selection,
 * and the new selectedUid comes back to turn the chevron and mark the row. A result that is null
 * shows its reason instead of a figure, so it isn't taken for zero.
 */
import { ArrowUpRight, ChevronDown, ChevronRight } from 'lucide-react';
import type { ProspectSummary } from '#bridge/calls/prospect-calls.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { localCalendarDay } from '../../../components/format/dates.ts';
import { httpTone } from '../../../components/format/http-tone.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../components/pieces/table.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { isDue } from './filter-prospects.ts';
import styles from './prospects-table.module.css';
import { AioValue, LastTeardown, LcpValue, MapsValue, NOT_FETCHED } from './result-values.tsx';

interface ProspectsTableProps {
  prospects: readonly ProspectSummary[];
  /**
   * Null when nothing is selected, and then no row is marked.
   */
  selectedUid: string | null;
  /** The id of the details of the selected one */
  detailId: string;
  onToggle: (siteUid: string) => void;
  onOpenSite: (siteUid: string) => void;
}

/**
 * The row's aria-current is undefined rather than false when it isn't selected. React would write
 * false out as text, and the list's search for tr[aria-current] on closing would then match the
 * first row.
 */
export function ProspectsTable({ prospects, selectedUid, ...props }: ProspectsTableProps) {
  return (
    <Table
      label="Prospects"
      density="tall"
      columns={columnsOf(selectedUid, props)}
      rows={prospects}
      rowKey={({ site }) => site.site_uid}
      rowProps={({ site }) => ({
        className: styles.row,
        'aria-current': site.site_uid === selectedUid || undefined,
        'data-focus': inboxFocus.prospect(site.site_uid),
      })}
    />
  );
}

/**
 * Built anew on each render, because the first column depends on which prospect is open.
 */
function columnsOf(
  selectedUid: string | null,
  { detailId, onToggle, onOpenSite }: Omit<ProspectsTableProps, 'prospects' | 'selectedUid'>,
): Column<ProspectSummary>[] {
  // Taken once, so that every row is judged due or not against the same day.
  const today = localCalendarDay();
  return [
    {
      id: 'prospect',
      heading: 'Prospect',
      least: 160,
      cell({ site }) {
        // Also decides aria-controls, which is left out while closed: the details, and so the
        // element with that id, are then not on the page.
        const isOpen = site.site_uid === selectedUid;
        const Chevron = isOpen ? ChevronDown : ChevronRight;
        return (
          <>
            <button
              type="button"
              className={styles.name}
              aria-expanded={isOpen}
              aria-controls={isOpen ? detailId : undefined}
              {...tip(site.name, site.name)}
              onClick={() => onToggle(site.site_uid)}
            >
              <Chevron />
              <b className="clip strong">{site.name}</b>
            </button>
            <span className={`clip small muted ${styles.domain}`} {...tip(site.domain, site.domain)}>
              {site.domain}
            </span>
            {isDue(site, today) && (
              <span className={styles.due}>
                <StatusBadge tone="warn" label="Date to decide passed" />
              </span>
            )}
          </>
        );
      },
    },
    {
      id: 'home',
      heading: 'Home page',
      figure: true,
      width: 104,
      cell: ({ httpStatus }) =>
        httpStatus === null ? (
          <NullValue reason={NOT_FETCHED} />
        ) : (
          <StatusBadge tone={httpTone(httpStatus)} icon="none" label={`HTTP ${httpStatus}`} />
        ),
    },
    {
      id: 'lcp',
      heading: 'Mobile LCP',
      figure: true,
      width: 152,
      cell: ({ psiMobileLcpMs }) => <LcpValue ms={psiMobileLcpMs} />,
    },
    {
      id: 'maps',
      heading: 'Maps top 3',
      figure: true,
      width: 112,
      // Both numbers are needed: with either missing, MapsValue gives the reason instead of a
      // grid.
      cell: ({ mapsTop3Count, mapsTotalPins }) => <MapsValue top3={mapsTop3Count} total={mapsTotalPins} />,
    },
    {
      id: 'citations',
      heading: 'AI Overview citations',
      figure: true,
      width: 156,
      cell: ({ aioCitedCount }) => <AioValue count={aioCitedCount} />,
    },
    {
      id: 'last',
      heading: 'Last teardown',
      width: 212,
      cell: ({ lastRunAt }) => <LastTeardown at={lastRunAt} />,
    },
    {
      id: 'actions',
      heading: 'Actions',
      figure: true,
      pinned: true,
      width: 112,
      // The label adds name and domain, as a screen reader would otherwise read out the same Open
      // site in each row.
      cell: ({ site }) => (
        <Button
          size="small"
          data-offline-ok=""
          aria-label={`Open site for ${site.name} (${site.domain})`}
          onClick={() => onOpenSite(site.site_uid)}
        >
          Open site
          <ArrowUpRight />
        </Button>
      ),
    },
  ];
}
