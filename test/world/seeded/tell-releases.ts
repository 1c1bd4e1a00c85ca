/*
 * Tells the release history of the sites from one table: each release is logged on its day, some
 * with an expectation, and some are signed off later. The rows that come back are kept by label,
 * which ties the sign-off to the logged release and lets other code find it. Near the end the
 * readiness is saved. Separately, a git scan is stored whose commits form a proposal for a release
 * not yet logged.
 */
import { saveReadiness } from '#daemon/releases/release-readiness.ts';
import { saveGitScan } from '#engine/storage/workspace/release-proposals.ts';
import type { NewRelease, ReleaseRow, ReleaseVerdict } from '#engine/storage/workspace/releases.ts';
import { saveHypothesis } from '../../support/saved-hypothesis.ts';
import { fingerprint } from './sites-online.ts';
import type { Story } from './story.ts';

/**
 * Days are counted back from the end of the story, except for the freeze, which counts ahead from
 * it.
 */
interface ToldRelease extends Pick<NewRelease, 'detectionSource' | 'notes'> {
  site: string;
  daysAgo: number;
  label: string;
  /** Left out where it concerned every page. */
  pages?: string[];
  /** Days until its pages may change again; null for a freeze without an end. */
  freeze?: number | null;
  /** What the owner wrote down on the same day. */
  expected?: string;
  /** What the owner made of it, and how many days ago. */
  verdict?: [ReleaseVerdict, daysAgo: number];
}

/**
 * Labels must be unique, since they are the key for lookups and also the seed of the commit hash.
 * A verdict needs a smaller number of days than its release, or there would be no logged row to
 * sign off.
 */
const RELEASES: ToldRelease[] = [
  { site: 'ironmallee-conveyancing', daysAgo: 152, label: 'New name and domain', verdict: ['worked', 48] },
  {
    site: 'rosterwren',
    daysAgo: 118,
    label: 'Template gallery',
    pages: ['/templates'],
    verdict: ['worked', 48],
  },
  {
    site: 'tidewell-plumbing',
    daysAgo: 77,
    label: 'Suburb pages for Belmont and Newtown',
    pages: ['/areas'],
    verdict: ['regressed', 28],
  },
  {
    site: 'rosterwren',
    daysAgo: 69,
    label: 'Shorter sign-up',
    pages: ['/pricing'],
    expected: 'A shorter form should not change searches at all.',
    verdict: ['inconclusive', 44],
  },
  {
    site: 'tidewell-plumbing',
    daysAgo: 58,
    label: 'New header and call button',
    verdict: ['inconclusive', 19],
    notes: 'The phone number left the top of the page on small screens. Put back with the next release.',
  },
  {
    site: 'pennyfern-digital',
    daysAgo: 51,
    label: 'Case studies',
    pages: ['/websites'],
    verdict: ['inconclusive', 22],
  },
  {
    site: 'tidewell-plumbing',
    daysAgo: 35,
    label: 'Emergency page rewrite',
    pages: ['/emergency'],
    expected: 'Naming the suburbs and the hours should bring more night-time calls.',
  },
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
  {
    site: 'tidewell-plumbing',
    daysAgo: 16,
    label: 'Hot water prices',
    pages: ['/hot-water'],
    freeze: 7,
    expected: 'People who search for prices should choose the page more often.',
  },
  {
    site: 'wattlebank-physiotherapy',
    daysAgo: 8,
    label: 'New menu',
    detectionSource: 'git_sync',
    notes: 'Dry needling and sports physio moved under “Treatments”.',
    expected: 'Clicks should hold: the pages moved in the menu only.',
  },
];

/** How many days ago a release went live. */
export function releaseDaysAgo(label: string): number {
  // An unknown label throws, so a renamed release shows up at once where it is used.
  return RELEASES.find((release) => release.label === label)!.daysAgo;
}

/** Answers the releases by their labels, each once it has happened. */
export function tellReleases(story: Story): Map<string, ReleaseRow> {
  // Still empty when it is returned. It fills while the story runs, so callers may read it only in
  // callbacks that come after the release in question.
  const logged = new Map<string, ReleaseRow>();
  for (const told of RELEASES) {
    const { site, daysAgo, label, pages = [], freeze, expected, verdict } = told;
    story.on(daysAgo, '15:25', async () => {
      // The freeze has three cases. Left out, none is active; null makes it active without a date
      // to read the result; 7 makes it active until seven days after the end of the story. Pages
      // left out become an empty list, which stands for every page.
      const { release } = await story.owner('releases.manage', {
        action: 'log',
        siteUid: story.site(site).site_uid,
        releaseDate: story.day(daysAgo),
        label,
        commitSha: fingerprint(label).slice(0, 40),
        affectedPrefixes: pages,
        freezeActive: freeze !== undefined,
        ...(freeze !== undefined && { postCrawlReadDate: freeze === null ? null : story.day(-freeze) }),
        ...(told.detectionSource && { detectionSource: told.detectionSource }),
        ...(told.notes && { notes: told.notes }),
      });
      logged.set(label, release as ReleaseRow);
      // The method is bound because it is handed over on its own and would otherwise lose its
      // story.
      if (expected) await saveHypothesis({ call: story.owner.bind(story) }, release as ReleaseRow, expected);
    });
    // Only the sign-off is skipped here; the release itself has been scheduled above.
    if (!verdict) continue;
    const [outcome, signedDaysAgo] = verdict;
    story.on(signedDaysAgo, '09:15', () =>
      story.owner('releases.manage', {
        action: 'sign_off_verdict',
        releaseId: logged.get(label)!.id,
        verdict: outcome,
      }),
    );
  }
  // One minute before the end, so that the releases and verdicts above are in place when readiness
  // is worked out.
  story.minutesAgo(1, () => saveReadiness(story.service.context));
  tellProposal(story);
  return logged;
}

/** Commits that look like a release which nobody has logged. */
function tellProposal(story: Story): void {
  // Oldest first: the first and last entries become the bounds of the proposal.
  const subjects = [
    'Name a price for each hot water system',
    'Link the prices from the home page',
    'Mend a typo',
  ];
  story.on(2, '18:00', () => {
    const siteUid = story.site('tidewell-plumbing').site_uid;
    const releaseDate = story.day(3);
    // The commits fall on the day before the scan, an hour apart from 02:14 UTC. The fixed zero
    // before the hour allows at most eight subjects, up to 09:14.
    const commits = subjects.map((subject, index) => ({
      sha: fingerprint(subject).slice(0, 40),
      date: `${releaseDate}T0${index + 2}:14:00Z`,
      subject,
    }));
    const [first, last] = [commits[0]!.sha, commits.at(-1)!.sha];
    const scan = { outcome: 'ok', reason: null, deployRef: 'main', headCommit: last } as const;
    // The newest commit is both the head of the scan and part of the proposal's key, so another
    // last subject makes another proposal.
    saveGitScan(story.workspace, siteUid, scan, [
      {
        proposalKey: `release_proposal:${siteUid}:${last.slice(0, 12)}`,
        grouping: 'day',
        tagName: null,
        baseCommit: null,
        firstCommit: first,
        lastCommit: last,
        releaseDate,
        commits,
        pages: ['/', '/hot-water'],
        changedFiles: 4,
        unmappedFiles: 2,
      },
    ]);
  });
}
