/*
 * Shows the table at work on sample sites, with its state kept here. The choice picks a short or a
 * long list, and a pressed heading comes back through `turn` as the new sort. Each render sorts
 * the chosen list afresh and hands the rows to `Table` along with the sort they follow.
 */
import { useState } from 'react';
import { formatInt } from '#window/components/format/figures.ts';
import { Choice } from '#window/components/pieces/choice.tsx';
import { NullValue } from '#window/components/pieces/null-value.tsx';
import { Section } from '#window/components/pieces/section.tsx';
import { type Column, type Sort, Table } from '#window/components/pieces/table.tsx';
import { MANY_SITES, SAMPLE_SITES, type SampleSite } from './sample-sites.ts';
import { Trend } from './trend.tsx';

const COLUMNS: Column<SampleSite>[] = [
  {
    id: 'site',
    heading: 'Site',
    sortable: true,
    cell: ({ name }) => <b className="clip">{name}</b>,
  },
  {
    id: 'clicks',
    heading: 'Clicks',
    tip: 'Search Console clicks over the last 28 days',
    figure: true,
    sortable: true,
    width: 96,
    // Only null counts as missing, with the row's reason beside it. A site with 0 clicks shows its
    // zero.
    cell: ({ clicks, why = '' }) => (clicks === null ? <NullValue reason={why} /> : formatInt(clicks)),
  },
  {
    id: 'trend',
    heading: 'Daily trend',
    beside: 'to 6 Dec',
    width: 156,
    ruledOff: true,
    cell: ({ days }) =>
      days.length > 0 ? (
        <Trend days={days} />
      ) : (
        <NullValue reason="Not enough daily GSC history yet" label="No days yet" />
      ),
  },
];

const LISTS = [
  { value: 'few', label: '7 sites' },
  { value: 'many', label: '3,000 sites' },
] as const;

export function TablePieces() {
  const [list, setList] = useState<(typeof LISTS)[number]['value']>('few');
  const [sort, setSort] = useState<Sort>({ column: 'clicks', direction: 'descending' });
  const sign = sort.direction === 'ascending' ? 1 : -1;
  // `toSorted` copies, so the shared sample lists keep their own order. Descending turns the
  // difference round: 50 against 20 gives -1 × 30, which puts 50 first. `numeric` places "Site 2"
  // before "Site 10".
  const rows = (list === 'few' ? SAMPLE_SITES : MANY_SITES).toSorted((a, b) =>
    sort.column === 'site'
      ? sign * a.name.localeCompare(b.name, 'en-AU', { numeric: true })
      : sign * ((a.clicks ?? -sign) - (b.clicks ?? -sign)),
  );
  // A newly chosen column starts descending, names included. Only a second press on the same one
  // makes it ascending, and a third turns it back.
  function turn(column: string) {
    const ascending = sort.column === column && sort.direction === 'descending';
    setSort({ column, direction: ascending ? 'ascending' : 'descending' });
  }
  return (
    <Section
      title="Table"
      note="Names left, figures right"
      actions={<Choice label="List" options={LISTS} value={list} onChange={setList} />}
    >
      <Table
        label="Sites"
        columns={COLUMNS}
        rows={rows}
        rowKey={({ name }) => name}
        rowProps={({ name }) => ({ 'data-focus': name })}
        sort={sort}
        onSort={turn}
        density="tight"
      />
    </Section>
  );
}
