import { PRODUCT_SLUG } from '#shared/brand.ts';
import type { ViewNote } from './view-notes/column-note.ts';
import { EVIDENCE_VIEWS } from './view-notes/evidence-views.ts';
import { PERFORMANCE_VIEWS } from './view-notes/performance-views.ts';
import { RELEASE_VIEWS } from './view-notes/release-views.ts';
import { SEARCH_CONSOLE_VIEWS } from './view-notes/search-console-views.ts';
import { SITE_VIEWS } from './view-notes/site-views.ts';
import { WORK_ORDER_VIEWS } from './view-notes/work-order-views.ts';

const VIEWS = {
  ...SITE_VIEWS,
  ...SEARCH_CONSOLE_VIEWS,
  ...PERFORMANCE_VIEWS,
  ...RELEASE_VIEWS,
  ...WORK_ORDER_VIEWS,
  ...EVIDENCE_VIEWS,
};

export type QueryView = keyof typeof VIEWS;

/** All that an agent's SQL can read, and what agents are told about it. */
export const QUERY_VIEW_DOCS: Readonly<Record<QueryView, ViewNote>> = VIEWS;

export const ALLOWED_QUERY_VIEWS = Object.freeze(Object.keys(VIEWS) as QueryView[]);

/** The columns that can carry text from outside in some view. Their names mark them in the result of any query. */
export const UNTRUSTED_COLUMNS: ReadonlySet<string> = new Set(
  Object.values(QUERY_VIEW_DOCS).flatMap(({ columns }) =>
    Object.keys(columns).filter((name) => columns[name]!.untrusted),
  ),
);

/** Where the daemon's MCP server offers the notes, column types included. */
export const QUERY_SCHEMA_RESOURCE_URI = `${PRODUCT_SLUG}://schema/views`;
