/*
 * Lists cannibalisation pairs and health findings in one table, in the order the inspection holds
 * them. The entries come already narrowed by the search, and only the quick wins are taken out
 * here. Each cell looks at the kind first, because the two records have different fields.
 * Selecting and inspecting come from the shared row helpers, so this table keeps no state of its
 * own.
 */
import type { HealthFinding } from '#bridge/records/site-opportunities.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { emptyListText } from '../../../../components/format/empty-list-text.ts';
import { plural } from '../../../../components/format/figures.ts';
import { pagePath } from '../../../../components/format/pages.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge, type StatusTone } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import type { Inspectable } from '../entries/inspectable.ts';
import styles from './entry-rows.module.css';
import { EntryName, entryRows } from './entry-rows.tsx';
import { PageAddress } from './page-address.tsx';
import type { EntryListProps } from './quick-wins.tsx';

/**
 * Defined by what it leaves out, so a further kind of Inspectable would land in this table and the
 * cells would have to deal with it.
 */
type Entry = Exclude<Inspectable, { kind: 'quick_win' }>;

/** Two pages that may share a search; only a person can tell. */
const POSSIBLE_SPLIT = 'cannibalisation_inspect';

/**
 * Has to name each severity, so a new one doesn't compile until it has a tone. The inspector uses
 * the same map for its badge.
 */
export const SEVERITY_TONES: Readonly<Record<HealthFinding['severity'], StatusTone>> = {
  fail: 'fail',
  warn: 'warn',
  info: 'data',
};

/** Pages that take each other's searches, and what is wrong with the site's pages. */
export function Findings({ query, inspection }: EntryListProps) {
  const { shown, entries, isFiltered } = inspection;
  // Keeps the entry objects themselves and doesn't copy them: the rows find the selected entry by
  // identity, and a copy would never be marked as current.
  const found = entries.filter((entry) => entry.kind !== 'quick_win');
  const columns: Column<Entry>[] = [
    { id: 'severity', heading: <span className={styles.first}>Severity</span>, width: 140, cell: severity },
    { id: 'category', heading: 'Category', width: 132, cell: category },
    {
      id: 'finding',
      heading: 'Finding',
      // A pair has no title, so the search that its pages share serves as its name.
      cell: (entry) => (
        <EntryName
          entry={entry}
          name={entry.kind === 'finding' ? entry.item.title : entry.item.query}
          inspection={inspection}
        />
      ),
    },
    { id: 'url', heading: 'URL', cell: address },
  ];
  return (
    <Section
      title="Pages competing for the same searches, and site problems (US$0)"
      note={
        shown ? (
          plural(found.length, 'item')
        ) : (
          <>
            <NullValue kind="pending" reason="Loading" /> items
          </>
        )
      }
    >
      <Table
        label="Findings"
        density="tight"
        columns={columns}
        rows={found}
        instead={
          <span className="muted">
            {emptyListText(
              query,
              'The findings could not be read.',
              'Loading findings…',
              isFiltered
                ? 'No findings match this search.'
                : 'No cannibalisation pairs or technical health findings flagged.',
            )}
          </span>
        }
        {...entryRows(inspection)}
      />
    </Section>
  );
}

function severity(entry: Entry) {
  if (entry.kind === 'cannibalisation') return <StatusBadge tone="warn" label="Cannibalisation" />;
  const { severity, category } = entry.item;
  // Tested before the severity, so a finding of this category reads Inspect manually in a neutral
  // tone even if its severity is fail.
  if (category === POSSIBLE_SPLIT) return <StatusBadge tone="neutral" label="Inspect manually" />;
  return <StatusBadge tone={SEVERITY_TONES[severity]} label={severity.toUpperCase()} />;
}

function category(entry: Entry) {
  if (entry.kind === 'finding') {
    const { category } = entry.item;
    return <span className="muted">{category === POSSIBLE_SPLIT ? 'possible split' : category}</span>;
  }
  // Only null means not measured. A share of 0 shows as split 0%, and 37.6 is rounded to split
  // 38%.
  const { splitSharePct } = entry.item;
  return splitSharePct === null ? (
    <NullValue label="split —" reason="Split share not measured for this pair" />
  ) : (
    <span className="muted">split {splitSharePct.toFixed(0)}%</span>
  );
}

function address(entry: Entry) {
  // A pair stands under its primary page; the competing addresses are left to the inspector.
  const url = entry.kind === 'finding' ? entry.item.url : entry.item.primaryUrl;
  if (url === null) return <NullValue reason="Site-level finding" />;
  return (
    <span className="small muted" data-focus={inboxFocus.page(url)}>
      <PageAddress url={url} label={entry.kind === 'finding' ? pagePath(url) : url} />
    </span>
  );
}
