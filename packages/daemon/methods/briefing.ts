/*
 * Reads the daily and weekly briefings through `storeWork`; `now` is spread in last, so no input
 * can override it.
 */
import type { Handlers } from '../server/handler.ts';

export const briefingHandlers = {
  'briefing.daily': (input, { storeWork }) => storeWork.read('dailyBriefing', { ...input, now: new Date() }),
  'briefing.weekly': (input, { storeWork }) =>
    storeWork.read('weeklyIntelligence', { ...input, now: new Date() }),
} satisfies Partial<Handlers>;
