import { monthOf, recordReports, writeReport } from '#daemon/reports/monthly/written-reports.ts';
import { recordBackupVerification } from '#engine/storage/control/backup-verifications.ts';
import type { JobKind } from '#engine/storage/control/jobs.ts';
import { addJob, claimJob, endJob, type JobEnd } from '#engine/storage/control/jobs.ts';
import { upsertPlaybookAddendum } from '#engine/storage/workspace/playbook-addenda.ts';
import { upsertPublishTarget } from '#engine/storage/workspace/publish-targets.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { PAGES_PROJECT, PAGES_TOKEN } from '../publishing/pages.ts';
import { LISTINGS } from './directories.ts';
import { fingerprint } from './sites-online.ts';
import type { Story } from './story.ts';

/** What else lies on the owner's desk: jobs that didn't end well, reports, a backup, and the Inbox. */
export function tellDesk(story: Story): void {
  tellJobs(story);
  tellReports(story);
  story.on(19, '18:30', () => {
    const { control, authority } = story.service.context.stores;
    recordBackupVerification(control, {
      workspaceId: authority.workspace_id,
      kind: 'verify',
      archiveName: `drumel-${story.day(19)}.drumel-backup`,
      archiveSha256: fingerprint('archive'),
      manifestSha256: fingerprint('manifest'),
      status: 'ok',
    });
  });
  story.on(29, '12:30', () => {
    const { slug, name, url } = story.site('dunmorrow-bricklaying');
    upsertSite(story.workspace, { slug, name, url, prospect_expires_at: `${story.day(1)}T00:00:00Z` });
  });
  story.on(80, '15:00', () => {
    const contentMd = 'Write prices with GST. Never name a competitor.';
    upsertPlaybookAddendum(story.workspace, { playbookSlug: 'page-refresh', contentMd });
  });
  story.on(10, '16:00', async () => {
    const { site_uid: siteUid } = story.site('tidewell-plumbing');
    const directories = LISTINGS.map(({ name, url }) => ({ name, url }));
    await story.owner('directories.check', { siteUid, directories });
  });
  story.minutesAgo(4, () => tellDecisions(story));
}

function tellJobs(story: Story): void {
  const job = (kind: JobKind, slug: string, end: JobEnd) => {
    const { control } = story.service.context.stores;
    const now = isoUtcNow();
    const siteUid = story.site(slug).site_uid;
    const request = {
      kind,
      siteUid,
      siteSlug: slug,
      actor: 'owner',
      idempotencyKey: null,
      parentJobId: null,
    };
    const { id } = addJob(control, { ...request, params: JSON.stringify({ siteUid }) }, now);
    claimJob(control, id, 'run_earlier', now);
    endJob(control, id, end, now);
  };
  story.on(1, '15:12', () =>
    job('crawl', 'corrinya-solar', {
      state: 'failed',
      error: {
        code: 'timeout',
        message: 'corrinyasolar.com.au took too long to answer.',
        next: 'Start the crawl again, at a quieter time.',
      },
    }),
  );
  story.on(3, '17:48', () =>
    job('report_month_export', 'ironmallee-conveyancing', {
      state: 'interrupted',
      error: {
        code: 'interrupted',
        message: 'The background service stopped while it ran.',
        next: 'Start it again if it is still needed.',
      },
    }),
  );
  story.on(2, '10:20', () => job('site_export', 'saltpan-lane-catering', { state: 'cancelled' }));
}

function tellReports(story: Story): void {
  // From the time when a target was for all sites.
  story.on(96, '14:00', () =>
    upsertPublishTarget(story.workspace, {
      name: 'Client reports',
      kind: 'cloudflare_pages',
      config: { project: 'pennyfern-reports', accountId: '3f1c' },
    }),
  );
  story.on(66, '10:05', () =>
    story.owner('publishTargets.save', {
      name: 'Tidewell reports',
      kind: 'cloudflare_pages',
      config: PAGES_PROJECT,
      secret: JSON.stringify({ apiToken: PAGES_TOKEN }),
      siteUid: story.site('tidewell-plumbing').site_uid,
    }),
  );
  for (const daysAgo of [67, 36, 6]) {
    for (const slug of ['tidewell-plumbing', 'ironmallee-conveyancing']) {
      story.on(daysAgo, '09:50', async () => {
        const { context } = story.service;
        const site = story.site(slug);
        const data = await context.storeWork.read('clientReport', { siteUid: site.site_uid });
        const { reportsDir } = context.stores.layout;
        const fileName = `${slug}-${monthOf(data)}.html`;
        recordReports(context, [await writeReport(context, site, data, reportsDir, fileName)]);
      });
    }
  }
}

/** Some of the Inbox is put aside already. */
async function tellDecisions(story: Story): Promise<void> {
  const { items } = await story.owner('inbox.list', { limit: 200 });
  const keys = (kind: string) => items.filter((item) => item.kind === kind).map(({ key }) => key);
  for (const key of keys('experiment_checkpoint').slice(0, 2)) {
    await story.owner('inbox.dismiss', { key });
  }
  const until = isoUtcNow(new Date(Date.now() + 5 * DAY_MS));
  for (const key of [...keys('index_problem'), ...keys('prospect_expired')]) {
    await story.owner('inbox.snooze', { key, until });
  }
}
