/*
 * Checks values on their way into the warehouse and refuses bad ones with an `invalid_input`
 * error. Some checks return the value to store, which can differ from the one given, so callers
 * have to use the result.
 */
import { AppError } from '#shared/errors/app-error.ts';

/** What Search Console counts: clicks, impressions, and the average position, where 1 is the top. */
export interface MetricRow {
  clicks: number;
  impressions: number;
  position: number;
}

export const UNFILTERED = 'unfiltered';
/**
 * Tests the shape only, so "2026-13-40" passes while "2026-1-01" does not.
 */
export const ISO_DATE_RE = /^\d{4}-\d{2}-\d{2}$/;
/** Names under which other tools list the traffic whose queries Search Console withholds. */
export const FORBIDDEN_SENTINEL_RE = /^__(?:anonymi[sz]ed|unattributed)/i;

export function assertFinalDataState(dataState: string): void {
  if (dataState === 'final') return;
  refuse(`GSC warehouse only accepts dataState "final" partitions (received "${dataState}").`);
}

export function assertIsoDate(date: string): void {
  if (!ISO_DATE_RE.test(date)) refuse(`Invalid GSC partition date "${date}"; expected YYYY-MM-DD.`);
}

export function assertFilterScope(scope: string): string {
  return scope.trim() || refuse('GSC filter_scope must be non-empty.');
}

export function assertUnfilteredScope(scope: string | undefined, tableLabel: string): string {
  // Compared without trimming, so " unfiltered" is refused here although `assertFilterScope` would
  // accept and trim it.
  if (scope === undefined || scope === UNFILTERED) return UNFILTERED;
  return refuse(
    `${tableLabel} requires filter_scope = "unfiltered" (received "${scope}"); ` +
      'country/device filters distort GSC page metrics.',
  );
}

export function validateMetricRow(row: MetricRow, context: string): MetricRow {
  const { clicks, impressions, position } = row;
  if (!isMeasure(clicks)) refuse(`Invalid clicks in ${context}.`);
  if (!isMeasure(impressions)) refuse(`Invalid impressions in ${context}.`);
  if (!isMeasure(position)) {
    refuse(
      `Invalid position in ${context} (must be finite non-negative; never insert synthetic sentinel rows).`,
    );
  }
  // Counts become whole numbers, 2.4 clicks turning into 2 and 2.5 into 3, while the position
  // keeps its fraction.
  return { clicks: Math.round(clicks), impressions: Math.round(impressions), position };
}

export function assertRealQuery(text: string): string {
  const trimmed = text.trim();
  if (trimmed === '') refuse('GSC query text must be non-empty.');
  // The trimmed text is tested, so leading spaces hide no sentinel, but the text is returned with
  // its spaces. A sentinel further on in a query is let through.
  if (!FORBIDDEN_SENTINEL_RE.test(trimmed)) return text;
  return refuse(
    `Refusing synthetic sentinel query "${text}" in gsc_daily_query; ` +
      'anonymised residuals are derived in SQL views.',
  );
}

export function assertPageUrl(url: string): string {
  return url.trim() === '' ? refuse('GSC page URL must be non-empty.') : url;
}

function isMeasure(value: number): boolean {
  // Also turns away NaN and infinity; 0 is accepted, even as a position.
  return Number.isFinite(value) && value >= 0;
}

function refuse(message: string): never {
  throw new AppError('invalid_input', message);
}
