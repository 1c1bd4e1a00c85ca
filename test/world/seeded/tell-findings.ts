import { saveDiagnosis } from '#daemon/collect/search-console/save-diagnosis.ts';
import { readContent, wordsOf } from '#daemon/sources/web/read-content.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { type FindingInput, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addressOf, type Business } from './business.ts';
import { BUSINESSES, business } from './businesses.ts';
import { EDITS, type Edit } from './edits.ts';
import { fingerprint, pageOf, sitePages } from './sites-online.ts';
import type { Story } from './story.ts';

interface Told extends Omit<FindingInput, 'pageUrl'> {
  site: string;
  kind: string;
  page: string;
}

/** What looking through the pages has shown, a finding of every kind. What the searches show is worked out from them. */
const FINDINGS: Told[] = [
  {
    site: 'wattlebank-physiotherapy',
    kind: 'link_starvation',
    page: '/dry-needling',
    severity: 'medium',
    title: 'Hardly any page links to /dry-needling',
    detail: '1 of 10 pages links to it. It earned 212 clicks in the eight weeks before the new menu.',
    evidence: { internalLinks: 1, pages: 10 },
  },
  {
    site: 'ironmallee-conveyancing',
    kind: 'url_inspection',
    page: '/guides/settlement-day',
    severity: 'medium',
    title: 'Google has crawled /guides/settlement-day but not indexed it',
    detail: 'Crawled - currently not indexed.',
    evidence: { verdict: 'NEUTRAL', coverageState: 'Crawled - currently not indexed' },
  },
  {
    site: 'wattlebank-physiotherapy',
    kind: 'competitor_diff',
    page: 'https://enoggeracreekphysio.example/dry-needling',
    severity: 'medium',
    title: 'Enoggera Creek Physio rewrote its page on dry needling',
    detail: 'Its title now names Ashgrove, and the page is twice as long.',
    evidence: { fields: ['title', 'wordCount'] },
  },
  {
    site: 'ridgegum-tree-care',
    kind: 'psi',
    page: '/',
    severity: 'low',
    title: 'The main content shows late on phones',
    detail: 'It takes 4.6 seconds. Up to 2.5 is good.',
    evidence: { lcpMs: 4612 },
  },
];

/** Problems that a crawl found, each with how many of the site's pages have it. */
const CRAWLS: Record<
  string,
  [rule: string, severity: FindingInput['severity'], title: string, pages: number][]
> = {
  'wattlebank-physiotherapy': [
    ['broken_link', 'medium', 'A link leads to a page that no longer exists', 9],
    ['missing_description', 'low', 'The page has no description', 3],
  ],
  'tidewell-plumbing': [['duplicate_title', 'medium', 'Two pages have the same title', 2]],
  'dunmorrow-bricklaying': [
    ['not_secure', 'high', 'The page is served without encryption', 3],
    ['missing_title', 'medium', 'The page has no title', 2],
    ['large_image', 'low', 'A picture is larger than 2 MB', 3],
  ],
  rosterwren: [['redirect_chain', 'medium', 'A link goes through two redirects', 4]],
  'bellwren-early-learning': [],
  'upper-tarrabool-vet': [['missing_alt', 'info', 'Pictures have no description', 8]],
};

export function tellFindings(story: Story): void {
  for (const [slug, problems] of Object.entries(CRAWLS)) {
    story.on(4, '13:30', () => tellCrawl(story, slug, problems));
  }
  story.on(1, '06:30', () => {
    for (const [, group] of Map.groupBy(FINDINGS, ({ site, kind }) => `${site} ${kind}`)) {
      const { site, kind } = group[0]!;
      const findings = group.map(({ site: _site, kind: _kind, page, ...finding }) => ({
        ...finding,
        pageUrl: page.startsWith('/') ? addressOf(business(site), page) : page,
      }));
      replaceFindingsForKind(story.workspace, story.site(site).site_uid, kind, findings);
    }
    tellGap(story);
  });
  tellPages(story);
  story.minutesAgo(1, async () => {
    for (const site of listSites(story.workspace)) await saveDiagnosis(story.service.context, site.site_uid);
  });
}

function tellCrawl(story: Story, slug: string, problems: (typeof CRAWLS)[string]): void {
  const { workspace } = story;
  const site = business(slug);
  const siteUid = story.site(slug).site_uid;
  const pages = sitePages(site);
  const { id: runId } = startCollectionRun(workspace, { siteUid, runKind: 'full_audit' });
  const findings = problems.flatMap(([rule, severity, title, count]) =>
    pages.slice(0, count).map((page) => ({
      runId,
      pageUrl: addressOf(site, page),
      severity,
      title,
      detail: rule === 'broken_link' ? 'The footer links to /book-online.' : `Seen on ${page}.`,
      evidence: { rule },
    })),
  );
  replaceFindingsForKind(workspace, siteUid, 'crawl', findings);
  const summary = { pagesCrawled: pages.length, findingsStored: findings.length };
  finishCollectionRun(workspace, runId, { status: 'ok', summary });
}

function tellGap(story: Story): void {
  const { workspace, service } = story;
  const { site_uid: siteUid, url } = story.site('dustrunner-mechanics');
  const source = getCurrentSource(service.context.stores.gsc, siteUid)!;
  replaceFindingsForKind(workspace, siteUid, 'gsc_coverage', [
    {
      pageUrl: url,
      severity: 'medium',
      title: '2 days of search figures could not be read.',
      detail: 'Search Console is out of order at the moment. Try again in a few minutes.',
      evidence: { kind: 'missing_days', sourceId: source.source_id },
    },
  ]);
}

/** What the pages looked like every fortnight. */
function tellPages(story: Story): void {
  for (const daysAgo of [45, 31, 17, 2]) {
    story.on(daysAgo, '14:05', () =>
      joinWrites(story.workspace.db, () => {
        for (const site of BUSINESSES.filter(
          ({ demand, addedDaysAgo }) => demand && addedDaysAgo > daysAgo,
        )) {
          const edits = EDITS.filter((edit) => edit.site === site.slug);
          for (const page of new Set([...sitePages(site), ...edits.map((edit) => edit.page)])) {
            const edit = edits.find((each) => each.page === page && each.daysAgo >= daysAgo);
            tellPage(story, site, page, edit);
          }
        }
        tellRivals(story, daysAgo === 2);
      }),
    );
  }
}

/** As a crawl reads it, so that the next one finds nothing changed that wasn't. */
function tellPage(story: Story, site: Business, page: string, edit: Edit | undefined): void {
  const html = pageOf(site, page.split('?')[0]!, edit);
  const pageUrl = addressOf(site, page);
  const content = readContent(html, pageUrl);
  recordPageContentHash(story.workspace, {
    siteUid: story.site(site.slug).site_uid,
    pageUrl,
    httpStatus: 200,
    rawHtmlSha256: fingerprint(html),
    rawVisibleTextSha256: fingerprint(content.text),
    hydratedTextSha256: fingerprint(content.text),
    title: content.title,
    h1: content.h1,
    canonicalUrl: content.canonical,
    wordCount: wordsOf(content).length,
    internalLinks: content.links.map((link) => new URL(link).pathname),
  });
}

/** What rivals had on their pages up to the last visit, and since then. */
const RIVAL_PAGES: {
  site: string;
  url: string;
  title: [was: string, is: string];
  words: [was: number, is: number];
  status?: number;
  isNew?: boolean;
}[] = [
  {
    site: 'wattlebank-physiotherapy',
    url: 'https://enoggeracreekphysio.example/dry-needling',
    title: ['Dry needling', 'Dry needling in Ashgrove and Enoggera'],
    words: [520, 1040],
  },
  {
    site: 'tidewell-plumbing',
    url: 'https://barwonpipegas.example/emergency-plumber',
    title: ['Emergency Plumber Geelong', 'Emergency Plumber Geelong, 60 Minutes or Free'],
    words: [812, 1164],
  },
  {
    site: 'tidewell-plumbing',
    url: 'https://barwonpipegas.example/',
    title: ['Barwon Pipe & Gas', 'Barwon Pipe & Gas'],
    words: [640, 640],
  },
  {
    site: 'tidewell-plumbing',
    url: 'https://coriobayplumbing.example/services?suburb=belmont',
    title: ['Plumbers in Belmont', 'Plumbers in Belmont'],
    words: [455, 455],
    isNew: true,
  },
  {
    site: 'tidewell-plumbing',
    url: 'https://coriobayplumbing.example/blocked-drains',
    title: ['', ''],
    words: [0, 0],
    status: 503,
  },
];

function tellRivals(story: Story, isLatest: boolean): void {
  for (const { site, url, title, words, status = 200, isNew = false } of RIVAL_PAGES) {
    if (isNew && !isLatest) continue;
    const at = isLatest ? 1 : 0;
    const seen = { title: title[at], h1: title[at], canonicalUrl: url, wordCount: words[at] };
    recordPageContentHash(story.workspace, {
      siteUid: story.site(site).site_uid,
      pageUrl: url,
      httpStatus: status,
      rawHtmlSha256: fingerprint(`html ${title[at]}`),
      rawVisibleTextSha256: fingerprint(title[at]!),
      subject: 'competitor',
      ...(status === 200 && seen),
    });
  }
}
