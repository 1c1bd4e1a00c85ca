import { z } from 'zod';
import type { ServiceContext } from '../../service-context.ts';
import { askGoogle } from './ask-google.ts';

export interface ReportQuery {
  /** "properties/" and digits. */
  property: string;
  startDate: string;
  /** A day, or one as seen from the property's today, such as "3daysAgo". */
  endDate: string;
  dimensions: readonly string[];
  metrics: readonly string[];
  filter?: AnalyticsFilter | undefined;
}

export type AnalyticsFilter =
  | { filter: { fieldName: string; stringFilter: { matchType: 'EXACT' | 'FULL_REGEXP'; value: string } } }
  | { filter: { fieldName: string; inListFilter: { values: string[]; caseSensitive?: boolean } } }
  | { orGroup: { expressions: AnalyticsFilter[] } };

export interface AnalyticsReport {
  /** The values of the dimensions, then those of the metrics, each in the order in which they were asked for. */
  rows: { keys: string[]; figures: number[] }[];
  /** Rows of few visitors may be missing, so that none doesn't mean zero. */
  isThresholded: boolean;
  /** The figures were worked out from some of the visits only. */
  isSampled: boolean;
  /** The time zone in which the property counts its days. */
  timeZone: string;
}

/** Reading more at once would hold up the service. */
const ROWS_PER_PAGE = 10_000;

const keys = z.array(z.object({ value: z.string().default('') })).default([]);
/** Numbers come as text. A larger one could be stored, and then never be read again. */
const figure = z.coerce.number().max(Number.MAX_SAFE_INTEGER).default(0);
const figures = z.array(z.object({ value: figure })).default([]);
const pageForm = z.object({
  rows: z.array(z.object({ dimensionValues: keys, metricValues: figures })).default([]),
  rowCount: z.number().default(0),
  metadata: z
    .object({
      subjectToThresholding: z.boolean().default(false),
      samplingMetadatas: z.array(z.unknown()).default([]),
      timeZone: z.string().default('UTC'),
    })
    .prefault({}),
});

/** Reads a report of a Google Analytics property to its end. */
export async function analyticsReport(
  service: ServiceContext,
  { property, startDate, endDate, dimensions, metrics, filter }: ReportQuery,
  signal: AbortSignal,
): Promise<AnalyticsReport> {
  const report: AnalyticsReport = { rows: [], isThresholded: false, isSampled: false, timeZone: 'UTC' };
  let rowCount: number;
  do {
    const page = await askGoogle(service, 'analyticsData', {
      path: `/v1beta/${property}:runReport`,
      body: {
        dateRanges: [{ startDate, endDate }],
        dimensions: dimensions.map((name) => ({ name })),
        metrics: metrics.map((name) => ({ name })),
        ...(filter && { dimensionFilter: filter }),
        // Without a full order, pages could repeat some rows and leave out others.
        orderBys: dimensions.map((dimensionName) => ({ dimension: { dimensionName } })),
        limit: String(ROWS_PER_PAGE),
        offset: String(report.rows.length),
      },
      form: pageForm,
      tries: 2,
      signal,
    });
    for (const { dimensionValues, metricValues } of page.rows) {
      report.rows.push({
        keys: dimensionValues.map(({ value }) => value),
        figures: metricValues.map(({ value }) => value),
      });
    }
    report.isThresholded ||= page.metadata.subjectToThresholding;
    report.isSampled ||= page.metadata.samplingMetadatas.length > 0;
    report.timeZone = page.metadata.timeZone;
    rowCount = page.rows.length === 0 ? 0 : page.rowCount;
  } while (report.rows.length < rowCount);
  return report;
}
