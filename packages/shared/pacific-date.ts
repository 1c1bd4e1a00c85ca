import { dayIn } from './calendar-day.ts';

/** The zone in which Search Console counts its days. */
export const GSC_REPORTING_TIME_ZONE = 'America/Los_Angeles';

/** The day under which Search Console reports an instant. */
export function pacificDateOf(instant: Date): string {
  return dayIn(GSC_REPORTING_TIME_ZONE, instant);
}
