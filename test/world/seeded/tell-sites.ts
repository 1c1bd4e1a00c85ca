import type { Business } from './business.ts';
import { BUSINESSES, business, MOVED } from './businesses.ts';
import { collectSite, useProperty } from './load-searches.ts';
import { searchProperty } from './sites-online.ts';
import type { Story } from './story.ts';
import { PROFILE_CAMPAIGN } from './visits.ts';

/** The owner adds the sites, one after another, and has their history collected. */
export function tellSites(story: Story): void {
  for (const each of BUSINESSES) {
    const add = async () => {
      await addSite(story, each);
      await collectSite(story, story.site(each.slug));
    };
    if (each.addedDaysAgo === 0) story.minutesAgo(4, add);
    else story.on(each.addedDaysAgo, '08:40', add);
  }
  story.on(MOVED.daysAgo, '16:40', async () => {
    const { slug, domain } = business(MOVED.slug);
    const site = story.site(slug);
    const gscProperty = searchProperty({ domain });
    useProperty(story, site, gscProperty);
    await story.owner('sites.update', {
      siteUid: site.site_uid,
      domain,
      url: `https://${domain}`,
      gscProperty,
    });
  });
}

async function addSite(story: Story, each: Business): Promise<void> {
  const { slug, name, group, demand, suburbs, center, settings } = each;
  const domain = slug === MOVED.slug ? MOVED.from : each.domain;
  const { site } = await story.owner('sites.create', {
    slug,
    name,
    domain,
    url: `https://${domain}`,
    clientGroup: group,
    tags: each.tags,
    countryCode: 'aus',
    hasGbp: demand !== undefined,
    ...(demand && {
      brandExcludeRegex: brandPattern(demand.brand),
      serviceTerms: Object.keys(demand.services),
    }),
    ...settings,
    // Only with its source, or the service's other thread may make that first, in its own time.
    gscProperty: null,
  });
  const siteUid = site.site_uid;
  const gscProperty = group === 'prospect' ? null : searchProperty({ domain, ...(settings && { settings }) });
  if (gscProperty) useProperty(story, site, gscProperty);
  await story.owner('sites.update', { siteUid, gscProperty, timeZone: each.timeZone });
  await story.owner('holidays.setRegion', { siteUid, region: each.region });
  if (!site.has_gbp) return;
  await story.owner('locations.upsert', {
    siteUid,
    label: suburbs[0]!,
    gbpCid: String(11_500_000_000_000 + each.addedDaysAgo * 7_919_331),
    gbpUtmCampaign: PROFILE_CAMPAIGN,
    isSabHiddenAddress: each.tags.includes('Trades'),
    centerLat: center[0],
    centerLng: center[1],
    gridSize: site.has_local_grid ? 7 : 5,
    gridRadiusKm: site.has_local_grid ? 6 : 4,
    serviceAreas: suburbs,
  });
}

/** The words that only people who look for this business use. */
function brandPattern(brand: string[]): string {
  return `${brand.at(-1)!.split(' ')[0]}|${brand[0]!.split(' ')[0]}`;
}
