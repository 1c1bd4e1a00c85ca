import { dayParts } from './plain-date.ts';

/** The zone in which Search Console counts its days. */
export const GSC_REPORTING_TIME_ZONE = 'America/Los_Angeles';

/** The day under which Search Console reports an instant. */
export function pacificDateOf(instant: Date): string {
  const { y, m, d } = dayParts(instant.toISOString(), GSC_REPORTING_TIME_ZONE)!;
  return [String(y).padStart(4, '0'), String(m).padStart(2, '0'), String(d).padStart(2, '0')].join('-');
}
