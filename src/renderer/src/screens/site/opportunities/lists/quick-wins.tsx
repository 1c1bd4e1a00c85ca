/*
 * Lists the quick wins with their figures, their estimated extra clicks and their freeze. Before
 * drawing any row it goes through all the wins shown, to find whether their estimates share one
 * basis and how high the highest goes; the cells need both. The inspection supplies the entries
 * and the selection, while the query is only used to word an empty table. Since the entries follow
 * the search, the count, the shared basis and the scale of the bars change with it.
 */
import type { QuickWin, SiteOpportunities } from '#bridge/records/site-opportunities.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';
import { emptyListText } from '../../../../components/format/empty-list-text.ts';
import {
  formatClickRange,
  formatInt,
  formatPosition,
  plural,
} from '../../../../components/format/figures.ts';
import { clickBasisLabel } from '../../../../components/format/labels.ts';
import { propertyPageLabel } from '../../../../components/format/pages.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import { targetBand } from '../entries/build-draft.ts';
import { type Inspectable, opportunityHold } from '../entries/inspectable.ts';
import type { Inspection } from '../use-inspection.ts';
import styles from './entry-rows.module.css';
import { EntryName, entryRows } from './entry-rows.tsx';
import { PageAddress } from './page-address.tsx';

/**
 * Taken from the union by its kind, so the cells can read the fields of a win without testing for
 * it again.
 */
type Entry = Extract<Inspectable, { kind: 'quick_win' }>;

export interface EntryListProps {
  /**
   * Only asked for its state when there are no rows; the rows themselves come from the inspection.
   */
  query: CallAnswer<SiteOpportunities>;
  inspection: Inspection;
}

interface QuickWinsProps extends EntryListProps {
  /**
   * Passed on when a page address is shortened for its label; the full address stays in the tip.
   */
  property: string | null | undefined;
  segmentLabel(segment: string): string;
}

/** Searches that a little work on the page could bring into the first three places. */
export function QuickWins({ query, inspection, property, segmentLabel }: QuickWinsProps) {
  const { shown, entries } = inspection;
  const wins = entries.filter((entry) => entry.kind === 'quick_win');
  // Gathers the different bases in use. A win without an estimate adds undefined, which is taken
  // out again so that it doesn't pass for a second basis.
  const bases = new Set(wins.map(({ item }) => item.estimatedAdditionalClicks?.basis));
  bases.delete(undefined);
  // Set only when all the estimates agree. The note above the table then names the basis once;
  // with two bases it stays undefined and each cell names its own.
  const [basis] = bases.size === 1 ? bases : [];
  // The scale for the bars. It starts at 1 so that the division never meets zero: highs of 40, 10
  // and no estimate give 40, and so bars of 100% and 25% and a dash.
  const most = wins.reduce((high, { item }) => Math.max(high, item.estimatedAdditionalClicks?.high ?? 0), 1);

  const columns: Column<Entry>[] = [
    {
      id: 'query',
      heading: <span className={styles.first}>Query</span>,
      // The narrowest window still shows the clicks.
      least: 168,
      cell: (entry) => {
        const { query, pageUrl } = entry.item;
        // The query alone doesn't tell which page a row is about, so screen readers hear the page
        // as well.
        const label = `${query}, ${propertyPageLabel(pageUrl, property)}`;
        return <EntryName entry={entry} name={query} label={label} inspection={inspection} />;
      },
    },
    {
      id: 'page',
      heading: 'Page',
      least: 132,
      cell: ({ item }) => (
        <PageAddress url={item.pageUrl} label={propertyPageLabel(item.pageUrl, property)} />
      ),
    },
    {
      id: 'segment',
      heading: 'Segment',
      width: 120,
      cell: ({ item }) => <span className={`${styles.place} muted`}>{segmentLabel(item.segment)}</span>,
    },
    {
      id: 'impressions',
      heading: 'Impr.',
      width: 84,
      figure: true,
      cell: ({ item }) => formatInt(item.impressions),
    },
    {
      id: 'position',
      heading: 'Pos',
      width: 48,
      figure: true,
      cell: ({ item: { position } }) =>
        position === null ? <NullValue reason="Position unavailable" /> : formatPosition(position),
    },
    {
      id: 'clicks',
      heading: <span className={styles.heading}>Extra clicks/month at 1–3</span>,
      width: 136,
      figure: true,
      // Asks the cell to name its basis just when the note above the table can't do so for all of
      // them.
      cell: ({ item }) => <ExtraClicks win={item} most={most} hasBasis={basis === undefined} />,
    },
    {
      id: 'volume',
      heading: 'DFS Vol',
      width: 64,
      figure: true,
      cell: ({ item: { searchVolume, searchVolumeReason } }) =>
        searchVolume === null ? (
          <NullValue reason={searchVolumeReason || 'DFS no data'} />
        ) : (
          formatInt(searchVolume)
        ),
    },
    {
      id: 'freeze',
      heading: 'Freeze',
      width: 104,
      cell: (entry) => {
        // The same text as in the inspector and on the buttons, since all of them ask
        // opportunityHold.
        const hold = opportunityHold(entry);
        return hold ? (
          <span className={styles.hold}>
            <StatusBadge tone="warn" icon="freeze" label={hold} />
          </span>
        ) : (
          <span className="small muted">Clear</span>
        );
      },
    },
  ];

  return (
    <Section
      title="Quick wins: searches where the site ranks 4 to 20 (US$0)"
      note={
        <>
          {shown ? (
            plural(wins.length, 'opportunity', 'opportunities')
          ) : (
            <>
              <NullValue kind="pending" reason="Loading" /> opportunities
            </>
          )}
          {basis === 'default_conservative_curve' && ' · estimates use a conservative default'}
          {basis && basis !== 'default_conservative_curve' && ` · estimates ${clickBasisLabel(basis)}`}
        </>
      }
    >
      <Table
        label="Quick wins"
        density="tight"
        columns={columns}
        rows={wins}
        instead={<span className="muted">{emptyText(query, inspection)}</span>}
        {...entryRows(inspection)}
      />
    </Section>
  );
}

function emptyText(query: CallAnswer<SiteOpportunities>, { shown, isFiltered }: Inspection): string {
  // A rejected estimate is the real reason for an empty table, so it goes before the texts for
  // loading, failure and an unmatched search. Before any data has come, shown is undefined and the
  // general texts apply.
  const basis = shown?.quickWinBasis;
  if (basis?.status === 'rejected') {
    return `Quick wins not estimated: ${basis.reason || 'the window is shorter than 28 days.'}`;
  }
  return emptyListText(
    query,
    'The quick wins could not be read.',
    'Loading the quick wins…',
    isFiltered
      ? 'No quick wins match this search.'
      : 'No position 4–20 quick wins detected for this site yet.',
  );
}

interface ExtraClicksProps {
  win: QuickWin;
  /** The most that any entry could bring */
  most: number;
  /** Whether the estimates rest on different things, so that each has to say on what */
  hasBasis: boolean;
}

/**
 * Draws a bar behind the range, as long as its high end is against the highest in the list: a high
 * of 30 where the most is 120 gives 25.0%. The bar is hidden from screen readers, which get the
 * range as text.
 */
function ExtraClicks({ win, most, hasBasis }: ExtraClicksProps) {
  const { estimatedAdditionalClicks: clicks } = win;
  // Leaves before the basis and the bar are worked out, as both read from the estimate.
  if (!clicks) return <NullValue reason="No click estimate" />;
  const basis = clickBasisLabel(clicks.basis);
  return (
    <span className={styles.clicks} {...tip(`At ${targetBand(win)}, ${basis}`)}>
      <i aria-hidden="true" style={{ width: `${Math.min(100, (clicks.high / most) * 100).toFixed(1)}%` }} />
      <span>{formatClickRange(clicks)}</span>
      {hasBasis && <small>{basis}</small>}
    </span>
  );
}
