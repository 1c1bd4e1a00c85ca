import { saveSiteHolidayRegion } from '#engine/storage/workspace/site-holiday-region.ts';
import { addOwnHolidays, deleteOwnHolidays } from '../holidays/own-holidays.ts';
import { listHolidays } from '../holidays/site-holidays.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

export const holidayHandlers = {
  'holidays.list': (window, service) => listHolidays(service, window),
  'holidays.setRegion': ({ siteUid, region }, { stores }) => {
    requireSite(stores.workspace, { siteUid });
    saveSiteHolidayRegion(stores.workspace, siteUid, region);
    return { siteUid, region };
  },
  'holidays.add': (input, service) => addOwnHolidays(service, input),
  'holidays.remove': (input, service) => ({ ...input, removed: deleteOwnHolidays(service, input) }),
} satisfies Partial<Handlers>;
