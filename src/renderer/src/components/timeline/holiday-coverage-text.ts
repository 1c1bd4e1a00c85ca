/*
 * Puts into words which public holidays are known between two days. Spans of coverage are joined,
 * then taken away from the range; what is left over is reported as missing, and if nothing is left
 * the legend explains the shading. Days are compared as text, which matches the calendar only
 * while they are written year first with fixed digits.
 */
import { addDays } from '#shared/calendar-day.ts';
import type { HolidayCoverage } from '#shared/daemon-registry/holidays.ts';
import { HOLIDAY_REGION_LABELS } from '#shared/holiday-regions.ts';
import { formatCalendarDate } from '../format/dates.ts';

/** From one day through another, both included */
export interface Stretch {
  from: string;
  through: string;
}

type Coverage = Pick<HolidayCoverage, 'region' | 'spans' | 'ownSources'>;

/** Stretches in the order of days, none of which touches the next. */
export function joinSpans(spans: readonly Stretch[]): Stretch[] {
  const joined: Stretch[] = [];
  for (const { from, through } of [...spans].sort((a, b) => (a.from < b.from ? -1 : 1))) {
    const last = joined.at(-1);
    // Neighbouring days count as touching: 1 to 5 March and 6 to 9 March become 1 to 9 March,
    // while a start on 7 March opens a new stretch. A fresh object is pushed because the next line
    // may lengthen it, and the caller's spans must stay as they are.
    if (!last || addDays(last.through, 1) < from) joined.push({ from, through });
    else if (through > last.through) last.through = through;
  }
  return joined;
}

/** What lies between two days and in none of the spans. */
export function uncoveredRanges(spans: readonly Stretch[], first: string, last: string): Stretch[] {
  const ranges: Stretch[] = [];
  // The first day not yet accounted for. For 1 to 31 March with 5 to 10 March covered, the loop
  // adds 1 to 4 and moves this to the 11th, and the check after it adds 11 to 31.
  let next = first;
  for (const { from, through } of joinSpans(spans)) {
    if (next > last) break;
    if (through < next) continue;
    // A span that begins after the range would otherwise stretch the gap past the last day asked
    // for.
    if (from > next) ranges.push({ from: next, through: from > last ? last : addDays(from, -1) });
    next = addDays(through, 1);
  }
  if (next <= last) ranges.push({ from: next, through: last });
  return ranges;
}

/** How far the known holidays reach, and where in these days they are missing. */
export function holidayCoverageSentence(
  coverage: Coverage | null,
  first: string | null,
  last: string | null,
): string | null {
  if (!coverage || !first || !last) return null;
  const known = knownPart(coverage);
  const missing = uncoveredRanges(coverage.spans, first, last);
  if (missing.length === 0) return known;
  const isWhole = missing.length === 1 && missing[0]!.from === first && missing[0]!.through === last;
  const gap = isWhole ? 'these dates' : `${listText(missing)}; no holidays are shown there`;
  return [`No ${dataFor(coverage)} for ${gap}.`, known].filter(Boolean).join(' ');
}

/** What stands below the chart: what is missing, or else what the shaded days are. */
export function holidayLegendText(
  coverage: Coverage | null,
  first: string | null,
  last: string | null,
  shown: number,
): string | null {
  if (!coverage || !first || !last) return null;
  if (uncoveredRanges(coverage.spans, first, last).length > 0) {
    return holidayCoverageSentence(coverage, first, last);
  }
  if (shown === 0) return null;
  const meaning = coverage.region
    ? `Shaded days are public holidays (national and ${HOLIDAY_REGION_LABELS[coverage.region]}).`
    : 'Shaded days are national public holidays (no state or territory is set for this site).';
  // Two stretches overlap when each begins no later than the other ends, so the owner's dates
  // outside the chart aren't mentioned.
  const hasOwn = coverage.spans.some(
    ({ origin, from, through }) => origin === 'owner' && from <= last && through >= first,
  );
  return `${meaning}${hasOwn ? ' Some come from dates you added.' : ''}`;
}

/** Empty when nothing is known. */
function knownPart(coverage: Coverage): string {
  const { region, spans, ownSources } = coverage;
  const covered = listText(joinSpans(spans));
  if (!region) {
    const without = 'No state or territory is set for this site.';
    if (!covered) return without;
    const own = ownSources.length > 0 ? `, counting your own dates for ${ownText(coverage)}` : '';
    return `National holidays are shown only for days every state and territory has data for: ${covered}${own}. ${without}`;
  }
  // With no spans the covered text is empty, and so is the result, which the caller filters out.
  if (ownSources.length === 0) return covered && `The bundled ${dataFor(coverage)} covers ${covered}.`;
  const own = `your own dates cover ${ownText(coverage)}.`;
  // The owner's spans are left out before joining, or their days would be credited to the bundled
  // data.
  const bundled = joinSpans(spans.filter(({ origin }) => origin === 'bundled'));
  // A region may have nothing but the owner's own dates.
  if (bundled.length === 0) return own.replace(/^y/, 'Y');
  return `The bundled ${dataFor(coverage)} covers ${listText(bundled)}; ${own}`;
}

export function dataFor({ region }: Coverage): string {
  return region ? `public holiday data for ${HOLIDAY_REGION_LABELS[region]}` : 'national holiday data';
}

export function ownText({ ownSources }: Coverage): string {
  return ownSources
    .map(
      ({ region, year, addedOn }) =>
        `${HOLIDAY_REGION_LABELS[region]} ${year} (added by you on ${formatCalendarDate(addedOn)})`,
    )
    .join(', ');
}

export function rangeText({ from, through }: Stretch): string {
  return `${formatCalendarDate(from)} to ${formatCalendarDate(through)}`;
}

export function listText(stretches: readonly Stretch[]): string {
  return stretches.map(rangeText).join(', ');
}
