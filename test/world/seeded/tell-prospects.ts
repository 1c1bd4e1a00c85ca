/*
 * Schedules two prospect audits in the seeded story, 28 and 4 days before its end. Both go through
 * one helper that asks for a preview, confirms it and fails loudly if the job did not succeed. The
 * paid audit first needs search answers, which are registered with the provider just before it and
 * dropped with the provider's host just after; the free one runs without them.
 */
import { offsetKm } from '#shared/flat-map.ts';
import { StandInDataForSeo } from '../dataforseo/dataforseo.ts';
import type { Internet } from '../internet/internet.ts';
import { business } from './businesses.ts';
import { Random } from './random.ts';
import { rivals } from './rivals.ts';
import type { Story } from './story.ts';

const THOROUGH = 'dunmorrow-bricklaying';
const FREE = 'quollridge-electrical';
const RADIUS_KM = 6;

/** Two businesses that may become clients: one was looked at with all paid checks, the other for free. */
export function tellProspects(story: Story, internet: Internet): void {
  story.on(28, '10:15', async () => {
    sellSearches(internet);
    const { domain, name, center } = business(THOROUGH);
    const [centerLat, centerLng] = center;
    const about = { url: domain, businessName: name, trade: 'Bricklaying', locality: 'Joondalup, WA 6027' };
    await audit(story, { ...about, mode: 'live', centerLat, centerLng, radiusKm: RADIUS_KM });
    internet.remove('api.dataforseo.com');
  });
  story.on(4, '14:20', async () => {
    const { domain, name } = business(FREE);
    const about = { url: domain, businessName: name, trade: 'Electrician', locality: 'Launceston, TAS 7250' };
    await audit(story, { ...about, freeOnly: true });
  });
}

/**
 * The first call only yields a preview, and confirming its id gives the job. The state is read
 * straight from that answer, so a job still running counts as a failure too.
 */
async function audit(
  story: Story,
  asked: Parameters<typeof story.owner<'prospect.audit'>>[1],
): Promise<void> {
  const { result } = await story.owner('prospect.audit', asked);
  const { job } = await story.owner('paid.confirm', { previewId: result!.preview!.previewId });
  if (job.state !== 'succeeded') throw new Error(`A prospect could not be looked at: ${job.error?.message}`);
  // Both name the folder in which the workspace is made, and it doesn't stay there.
  story.service.context.stores.control.db.exec(
    `DELETE FROM jobs WHERE kind = 'prospect_audit'; DELETE FROM service_config WHERE key LIKE 'paid.preview.%'`,
  );
}

/** The business is known near its own yard, and the further from there, the less. */
function sellSearches(internet: Internet): void {
  const provider = new StandInDataForSeo(internet);
  provider.login = 'accounts@pennyfern.com.au:stand-in password';
  const { domain, name, center } = business(THOROUGH);
  const own = { title: name, domain, url: `https://${domain}/` };
  const others = (place: string) => rivals(new Random(place));
  provider.pages.set('bricklayer', ({ location_coordinate }) => {
    const place = String(location_coordinate);
    const [lat, lng] = place.split(',', 2).map(Number) as [number, number];
    const { east, north } = offsetKm(lat, lng, ...center);
    const distance = Math.hypot(east, north * 1.3);
    // Without the noise, a point at the yard gets 1, one 6 km east about 8.4 and one 6 km north
    // about 12.5, as north counts 1.3 times. The noise is seeded by the coordinate, so asking
    // again gives the same rank.
    const rank = Math.round(1 + 0.35 * distance ** 1.7 + new Random(place).normal());
    const found = others(place).map(({ rating, reviews, ...rival }, at) => ({
      ...rival,
      type: 'maps_search',
      rank_group: at + 1,
      rating: { value: rating, votes_count: reviews },
    }));
    // Beyond 20 the business is missing from the answer. Noise can push the rank below 1 near the
    // yard, hence the lower bound.
    return rank > 20 ? found : [...found, { ...own, type: 'maps_search', rank_group: Math.max(1, rank) }];
  });
  const places = { 'bricklayer joondalup': 7, 'brick fence joondalup': 4 };
  for (const [search, rank] of Object.entries(places)) {
    const references = others(search).map((rival) => ({
      domain: rival.domain,
      url: `https://${rival.domain}/`,
    }));
    // The references hold rivals only, so the AI overview doesn't cite the business although it
    // ranks in the organic results.
    provider.pages.set(search, [
      { type: 'ai_overview', references },
      { ...own, type: 'organic', rank_group: rank },
    ]);
  }
}
