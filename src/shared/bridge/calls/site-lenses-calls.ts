import { z } from 'zod';
import { optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { appStoreCheckSchema } from '#shared/daemon-registry/outputs/local-sources.ts';
import { oneSite } from '../building-blocks.ts';
import { call } from '../define.ts';
import { aiVisibilitySchema } from '../records/ai-visibility.ts';
import { startedJob } from '../records/app-job.ts';
import { localMapsSchema } from '../records/local-maps.ts';
import { siteOpportunitiesSchema } from '../records/site-opportunities.ts';
import { siteTimelineSchema, timelineRangeSchema } from '../records/site-timeline.ts';

/** What the lenses of a site's screen show, and the free checks they offer. */
export const siteLensesCalls = {
  'site.timeline': call(
    "Reads a site's days with the notes, holidays and page changes among them.",
    oneSite.extend({ range: timelineRangeSchema.default('28d') }),
    siteTimelineSchema,
  ),
  'site.opportunities': call(
    'Tells what a site could gain in search, by its last 28 days.',
    oneSite,
    siteOpportunitiesSchema,
  ),
  'site.aiVisibility': call(
    'Tells how AI crawlers may read a site, and where AI Overviews name it.',
    oneSite,
    aiVisibilitySchema,
  ),
  'site.localMaps': call('Tells where a business ranks on the map.', oneSite, localMapsSchema),
  'crawl.run': call(
    "Starts a free crawl of a site's pages.",
    oneSite.extend({ maxPages: z.int().min(1).max(100).default(25) }),
    startedJob,
  ),
  'appStore.check': call(
    "Checks a site's app in the App Store, and whether the site points to it. Free.",
    oneSite.extend({ appStoreId: optionalString }),
    appStoreCheckSchema
      .pick({
        appStoreId: true,
        appName: true,
        averageRating: true,
        ratingCount: true,
        hasSmartAppBanner: true,
        hasSoftwareApplicationJsonLd: true,
        issues: true,
      })
      .strip(),
  ),
};
