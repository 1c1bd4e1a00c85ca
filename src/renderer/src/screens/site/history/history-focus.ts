import { isIsoDate } from '#shared/calendar-day.ts';

/** What a link into the site's history asks for: a release that was an experiment, or the week up to a day. */
export type HistoryFocus =
  { view: 'Experiments'; releaseId: number } | { view: 'Overview'; lastDay: string | null };

export function readHistoryFocus(focus: string | null): HistoryFocus | null {
  const releaseId = /^experiment:(\d+):(?:7|14|28)$/.exec(focus ?? '')?.[1];
  if (releaseId) return { view: 'Experiments', releaseId: Number(releaseId) };
  const week = /^history-week(?::(\d{4}-\d\d-\d\d))?$/.exec(focus ?? '');
  const day = week?.[1];
  // A link may name the 30th of February. The latest week is what it then comes to.
  return week && { view: 'Overview', lastDay: day && isIsoDate(day) ? day : null };
}
