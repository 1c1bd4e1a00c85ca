import { expect, test } from 'vitest';
import type { AppJob } from '#bridge/records/app-job.ts';
import { haloSummary } from './app-store-halo.ts';
import { crawlProblem, crawlSummary } from './crawl-words.ts';

const error = { code: 'x', message: 'The disk is full.', next: 'Make room.' };
const done = (result: object) => ({ state: 'succeeded', result });

test.each<[object, 'problem' | 'notice', string]>([
  [
    done({ pagesCrawled: 1, findingsStored: 1_200, outcome: 'completed' }),
    'notice',
    'Site crawl (US$0): 1 page read, 1,200 findings stored. They are under Opportunities, the important ones also in the Inbox.',
  ],
  [
    done({ pagesCrawled: 25 }),
    'notice',
    'Site crawl (US$0): 25 pages read, — stored. They are under Opportunities, the important ones also in the Inbox.',
  ],
  [
    done({ pagesCrawled: 25, findingsStored: 0 }),
    'notice',
    'Site crawl (US$0): 25 pages read, 0 findings stored.',
  ],
  [{ state: 'cancelled', error }, 'notice', 'It was cancelled. The disk is full. Make room.'],
  [{ state: 'failed', error }, 'problem', 'It failed. The disk is full. Make room.'],
  [done({ pagesCrawled: 0, findingsStored: 0, outcome: 'site_unreachable' }), 'problem', 'did not answer'],
  [done({ pagesCrawled: 0, findingsStored: 0, outcome: 'robots_unavailable' }), 'problem', 'robots.txt'],
])('a crawl that ended as %o is a %s', (end, kind, words) => {
  const job = { kind: 'crawl', result: null, error: null, ...end } as AppJob;
  expect(crawlProblem(job) ?? crawlSummary(job)).toContain(words);
  expect(crawlProblem(job) === null).toBe(kind === 'notice');
});

test.each([
  [true, true, [], 'App verified with Smart App Banner & SoftwareApplication JSON-LD.'],
  [true, false, ['No JSON-LD', 'No link'], '2 issue(s) flagged.'],
  [null, null, [], '1 issue(s) flagged.'],
])(
  'a site with the banner %s and the data %s',
  (hasSmartAppBanner, hasSoftwareApplicationJsonLd, issues, words) => {
    const found = { hasSmartAppBanner, hasSoftwareApplicationJsonLd, issues };
    const halo = { appName: null, averageRating: null, ratingCount: null, ...found };
    expect(haloSummary(halo)).toBe(`App Store Halo (US$0): ${words}`);
  },
);
