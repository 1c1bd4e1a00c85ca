/*
 * Answers the site lens calls by asking the daemon and passing each reply to a converter of its
 * own. Only the choice of arguments is made here.
 */
import type { TimelineRange } from '#bridge/records/site-timeline.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { toAiVisibilityDto } from './site-lenses/to-ai-visibility-dto.ts';
import { toLocalMapsDto } from './site-lenses/to-local-maps-dto.ts';
import { toOpportunitiesDto } from './site-lenses/to-opportunities-dto.ts';
import { toTimelineDto } from './site-lenses/to-timeline-dto.ts';

/**
 * The Record type demands a number of days for each range. "all" is not unbounded: it asks for
 * 3650 days.
 */
export const LENS_RANGE_DAYS: Readonly<Record<TimelineRange, number>> = {
  '28d': 28,
  '90d': 90,
  '16m': 485,
  all: 3650,
};

export function siteLensHandlers(daemon: Daemon) {
  return {
    'site.timeline': async ({ siteUid, range }) => {
      // The daemon gets days, while the converter gets the range's name to repeat in the answer.
      const answer = await daemon.call('site.timeline', { siteUid, rangeDays: LENS_RANGE_DAYS[range] });
      return toTimelineDto(answer, range);
    },
    'site.opportunities': async ({ siteUid }) =>
      toOpportunitiesDto(await daemon.call('site.opportunities', { siteUid, rangeDays: 28 })),
    'site.aiVisibility': async ({ siteUid }) =>
      toAiVisibilityDto(await daemon.call('site.aiVisibility', { siteUid })),
    'site.localMaps': async ({ siteUid }) => toLocalMapsDto(await daemon.call('site.localMaps', { siteUid })),
  } satisfies Partial<AppHandlers>;
}
