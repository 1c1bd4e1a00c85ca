import { run } from '#engine/storage/query.ts';
import { getWindowPages } from '#engine/storage/warehouse/window-figures.ts';
import {
  createRelease,
  type NewRelease,
  type ReleaseRow,
  type ReleaseVerdict,
  setReleaseReadiness,
  signOffReleaseVerdict,
} from '#engine/storage/workspace/releases.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { addDays } from '#shared/calendar-day.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { fingerprint } from './sites-online.ts';
import type { Story } from './story.ts';

interface ToldRelease extends Pick<NewRelease, 'detectionSource' | 'notes'> {
  site: string;
  daysAgo: number;
  label: string;
  /** Left out where it concerned every page. */
  pages?: string[];
  /** Days until its pages may change again; null for a freeze without an end. */
  freeze?: number | null;
  /** What the owner made of it, and how many days ago. */
  verdict?: [ReleaseVerdict, daysAgo: number];
}

/** The days that are compared on each side. */
const WINDOW = 14;
/** A release can be read back once Google has finished the days after it. */
const READY_AFTER = WINDOW + 4;

const RELEASES: ToldRelease[] = [
  { site: 'ironmallee-conveyancing', daysAgo: 152, label: 'New name and domain', verdict: ['worked', 120] },
  {
    site: 'rosterwren',
    daysAgo: 118,
    label: 'Template gallery',
    pages: ['/templates'],
    verdict: ['worked', 92],
  },
  {
    site: 'tidewell-plumbing',
    daysAgo: 77,
    label: 'Suburb pages for Belmont and Newtown',
    pages: ['/areas'],
    verdict: ['inconclusive', 28],
  },
  {
    site: 'rosterwren',
    daysAgo: 69,
    label: 'Shorter sign-up',
    pages: ['/pricing'],
    verdict: ['inconclusive', 44],
  },
  {
    site: 'tidewell-plumbing',
    daysAgo: 58,
    label: 'New header and call button',
    verdict: ['regressed', 36],
    notes: 'The phone number left the top of the page on small screens. Put back with the next release.',
  },
  {
    site: 'pennyfern-digital',
    daysAgo: 51,
    label: 'Case studies',
    pages: ['/websites'],
    verdict: ['inconclusive', 22],
  },
  { site: 'tidewell-plumbing', daysAgo: 35, label: 'Emergency page rewrite', pages: ['/emergency'] },
  {
    site: 'ridgegum-tree-care',
    daysAgo: 31,
    label: 'Tree removal prices',
    pages: ['/tree-removal'],
    freeze: null,
  },
  {
    site: 'corrinya-solar',
    daysAgo: 26,
    label: 'Battery rebate guide',
    pages: ['/guides', '/batteries'],
    verdict: ['waiting_gsc_lag', 11],
  },
  { site: 'tidewell-plumbing', daysAgo: 16, label: 'Hot water prices', pages: ['/hot-water'], freeze: 7 },
  {
    site: 'wattlebank-physiotherapy',
    daysAgo: 8,
    label: 'New menu',
    detectionSource: 'git_sync',
    notes: 'Dry needling and sports physio moved under “Treatments”.',
  },
];

/** Answers the releases by their labels, each once it has happened. */
export function tellReleases(story: Story): Map<string, ReleaseRow> {
  const logged = new Map<string, ReleaseRow>();
  for (const told of RELEASES) {
    const { site, daysAgo, label, pages = [], freeze, verdict } = told;
    const releaseDate = story.day(daysAgo);
    story.on(daysAgo, '15:25', () => {
      const release = createRelease(story.workspace, {
        siteUid: story.site(site).site_uid,
        releaseDate,
        label,
        commitSha: fingerprint(label).slice(0, 40),
        detectionSource: told.detectionSource,
        affectedPrefixes: pages,
        postCrawlReadDate:
          freeze === null ? null : story.day(freeze === undefined ? daysAgo - READY_AFTER : -freeze),
        freezeActive: freeze !== undefined,
        notes: told.notes,
      });
      logged.set(label, release);
      const isFinal = daysAgo > READY_AFTER;
      setReleaseReadiness(story.workspace, release.id, {
        isFinal,
        readyDate: addDays(releaseDate, READY_AFTER),
      });
    });
    if (!verdict) continue;
    const [outcome, signedDaysAgo] = verdict;
    story.on(signedDaysAgo, '09:15', () => {
      const release = logged.get(label)!;
      signOffReleaseVerdict(story.workspace, release.id, outcome, comparison(story, release, pages));
    });
  }
  tellProposal(story);
  return logged;
}

/** Clicks and impressions of the release's pages on either side of it. */
function comparison({ service }: Story, { site_uid, release_date: day }: ReleaseRow, pages: string[]) {
  const { gsc } = service.context.stores;
  const total = (from: string, to: string) => {
    const rows = getWindowPages(gsc, site_uid, from, to).filter(({ page_url }) => {
      const { pathname } = new URL(page_url);
      return pages.length === 0 || pages.some((page) => pathname.startsWith(page));
    });
    const sum = (figure: 'clicks' | 'impressions') => rows.reduce((all, row) => all + row[figure], 0);
    return { clicks: sum('clicks'), impressions: sum('impressions') };
  };
  const [preStart, preEnd, postStart, postEnd] = [-WINDOW, -1, 1, WINDOW].map((days) =>
    addDays(day, days),
  ) as [string, string, string, string];
  const [before, after] = [total(preStart, preEnd), total(postStart, postEnd)];
  return {
    windowDays: WINDOW,
    ...{ preStart, preEnd, postStart, postEnd },
    ...{ preClicks: before.clicks, postClicks: after.clicks },
    ...{ preImpressions: before.impressions, postImpressions: after.impressions },
    summary: `${before.clicks} clicks in the two weeks before, ${after.clicks} in the two weeks after.`,
    readback: {
      is_final: true,
      ready_date: addDays(day, READY_AFTER),
      as_of_date: addDays(day, READY_AFTER),
    },
  };
}

/** Commits that look like a release which nobody has logged. */
function tellProposal(story: Story): void {
  const subjects = [
    'Name a price for each hot water system',
    'Link the prices from the home page',
    'Mend a typo',
  ];
  story.on(2, '18:00', () => {
    const { db } = story.workspace;
    const siteUid = story.site('tidewell-plumbing').site_uid;
    const now = isoUtcNow();
    const releaseDate = story.day(3);
    const commits = subjects.map((subject, index) => ({
      sha: fingerprint(subject).slice(0, 40),
      date: `${releaseDate}T0${index + 2}:14:00Z`,
      subject,
    }));
    const [first, last] = [commits[0]!.sha, commits.at(-1)!.sha];
    writeTx(db, () => {
      run(
        db,
        `INSERT INTO release_proposals (proposal_key, site_uid, grouping, deploy_ref, first_commit, last_commit,
           release_date, commit_count, commits_json, pages_json, changed_files, first_seen_at, updated_at)
         VALUES (:key, :siteUid, 'day', 'main', :first, :last, :releaseDate, :count, :commits, :pages, 4, :now, :now)`,
        {
          key: `release_proposal:${siteUid}:${last.slice(0, 12)}`,
          ...{ siteUid, first, last, releaseDate, now },
          count: commits.length,
          commits: JSON.stringify(commits),
          pages: JSON.stringify(['/hot-water', '/']),
        },
      );
      run(
        db,
        `INSERT INTO release_git_scans (site_uid, scanned_at, outcome, deploy_ref, head_commit, proposal_count)
         VALUES (:siteUid, :now, 'ok', 'main', :last, 1)`,
        { siteUid, last, now },
      );
    });
  });
}
