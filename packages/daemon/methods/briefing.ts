import type { Handlers } from '../server/handler.ts';

export const briefingHandlers = {
  'briefing.daily': (input, { storeWork, clock }) =>
    storeWork.read('dailyBriefing', { ...input, now: clock.now() }),
  'briefing.weekly': (input, { storeWork, clock }) =>
    storeWork.read('weeklyIntelligence', { ...input, now: clock.now() }),
} satisfies Partial<Handlers>;
