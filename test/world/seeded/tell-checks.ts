import { saveSiteCertificate } from '#engine/storage/workspace/site-certificates.ts';
import { addSiteCheck, deleteSiteChecks } from '#engine/storage/workspace/site-checks.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { collectSearches } from './load-searches.ts';
import { Random } from './random.ts';
import { fingerprint } from './sites-online.ts';
import type { Story } from './story.ts';

const DOWN = 'marlow-street-dental';
const DOWN_MINUTES = 134;

/** What the service noticed by itself: some outages, and on the last two days everything else. */
export function tellChecks(story: Story): void {
  const round = () => finish(story, 'alert_checks');
  tellOutage(story, 'tidewell-plumbing', 49, ['10:02', '13:10']);
  tellOutage(story, 'dustrunner-mechanics', 20, ['02:11', '02:50']);
  tellOutage(story, 'dustrunner-mechanics', 6, ['01:34', '02:25']);

  story.on(1, '05:00', async () => {
    await collectSearches(story);
    story.online.loseSearches();
  });
  story.on(1, '06:10', () => takeSnapshots(story));
  story.on(1, '06:20', round);
  story.on(1, '09:31', () => story.online.breakPages());
  // Every round looks closer at some of the sites, and the last one again at those where something was wrong.
  for (const time of ['12:25', '12:30', '12:35', '12:52']) story.on(1, time, round);

  if (story.hasPassed('06:55')) story.on(0, '06:10', () => takeSnapshots(story));
  story.minutesAgo(DOWN_MINUTES, () => story.online.down(DOWN));
  for (const later of [1, 6, 12]) story.minutesAgo(DOWN_MINUTES - later, round);
  story.minutesAgo(48, () => story.owner('runs.snapshot', { slug: DOWN }));
  story.minutesAgo(9, () => renewCertificates(story));
  story.minutesAgo(7, round);
  story.minutesAgo(1, () => tellDay(story));
}

function tellOutage(story: Story, slug: string, daysAgo: number, [from, to]: [string, string]): void {
  const round = () => finish(story, 'alert_checks');
  story.on(daysAgo, '00:30', () => collectSearches(story));
  story.on(daysAgo, from, () => story.online.down(slug));
  const began = Temporal.PlainTime.from(from);
  for (const minutes of [1, 6, 12]) story.on(daysAgo, began.add({ minutes }).toString(), round);
  story.on(daysAgo, to, () => {
    story.online.up(slug);
    return round();
  });
}

/** One after another, so that everything is stored in the same order each time. */
async function takeSnapshots(story: Story): Promise<void> {
  for (const { site_uid: siteUid } of watched(story)) await finish(story, 'snapshot', siteUid);
}

async function finish(
  { service }: Story,
  kind: 'snapshot' | 'alert_checks',
  siteUid?: string,
): Promise<void> {
  const { jobs } = service.context;
  const payload = siteUid === undefined ? {} : { siteUid };
  await jobs.finished(jobs.start(kind, { payload, actor: 'scheduler', siteUid }));
}

function watched(story: Story): SiteRow[] {
  return listSites(story.workspace).filter((site) => site.cadence_mode !== 'prospect_only');
}

/** The stand-ins sign their own certificates, which last for ever. One of these is about to end. */
function renewCertificates(story: Story): void {
  const now = Date.now();
  for (const { site_uid: siteUid, slug, domain: host } of watched(story)) {
    const daysLeft = slug === 'saltpan-lane-catering' ? 9 : new Random(slug).whole(31, 84);
    const notAfter = now + daysLeft * DAY_MS;
    saveSiteCertificate(story.workspace, {
      siteUid,
      host,
      notBefore: isoUtcNow(new Date(notAfter - 90 * DAY_MS)),
      notAfter: isoUtcNow(new Date(notAfter)),
      issuer: "Let's Encrypt",
      fingerprint: fingerprint(host).toUpperCase().match(/../g)!.slice(0, 20).join(':'),
      seenAt: isoUtcNow(),
    });
  }
}

/** The checks of the last day that nobody acted on, every five minutes. */
function tellDay(story: Story): void {
  const { workspace } = story;
  const end = story.end.getTime();
  deleteSiteChecks(workspace, isoUtcNow(new Date(end - 8 * DAY_MS)));
  joinWrites(workspace.db, () => {
    for (const { site_uid: siteUid, slug, url, created_at } of watched(story)) {
      const chance = new Random(`${slug} checks`);
      const usualMs = chance.between(90, 640);
      for (let minutes = 1442; minutes > 0; minutes -= 5) {
        const checkedAt = isoUtcNow(new Date(end - minutes * MINUTE_MS));
        if (checkedAt < created_at) continue;
        const check = { siteUid, checkedAt, vantage: 'this_computer' };
        const elapsedMs = Math.round(usualMs * (1 + 0.3 * chance.next() ** 3));
        if (slug === DOWN && minutes <= DOWN_MINUTES) {
          const detail = `${new URL(url).host} could not be found on the internet.`;
          addSiteCheck(workspace, { ...check, elapsedMs: 12, outcome: 'dns_failure', detail });
        } else {
          addSiteCheck(workspace, { ...check, elapsedMs, outcome: 'ok', httpStatus: 200, finalUrl: url });
        }
      }
    }
  });
}
