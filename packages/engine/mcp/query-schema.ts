import { all } from '../storage/query.ts';
import type { QueryDatabase } from './query-database.ts';
import { ALLOWED_QUERY_VIEWS, QUERY_VIEW_DOCS, type QueryView } from './query-views.ts';
import type { ColumnNote, ViewNote } from './view-notes/column-note.ts';

export type DescribedView = Omit<ViewNote, 'columns'> & {
  view: QueryView;
  /** With the types that the columns are declared with; a computed column may have none. */
  columns: ({ name: string; type: string } & ColumnNote)[];
};

/** What the schema resource tells agents: every view that a query can read, column by column. */
export function describeQueryViews({ db }: QueryDatabase): DescribedView[] {
  return ALLOWED_QUERY_VIEWS.map((view) => {
    const { grain, description, columns } = QUERY_VIEW_DOCS[view];
    const live = all<{ name: string; type: string }>(db, 'SELECT name, type FROM pragma_table_info(:view)', {
      view,
    });
    return {
      view,
      grain,
      description,
      columns: live.map((column) => ({ ...column, ...columns[column.name]! })),
    };
  });
}
