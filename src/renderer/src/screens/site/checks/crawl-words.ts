import type { AppJob } from '#bridge/records/app-job.ts';
import { ownEntry } from '#shared/own-entry.ts';
import { nullText, plural } from '../../../components/format/figures.ts';
import { jobNumber, jobString } from '../../../jobs/job-result.ts';
import { jobProblem } from '../../../jobs/job-words.ts';

type EndedCrawl = Pick<AppJob, 'kind' | 'state' | 'error' | 'result'>;

/** The crawl came to its end, but the site let it read nothing. */
const UNREAD: Readonly<Record<string, string>> = {
  robots_unavailable:
    'Site crawl (US$0): the site’s robots.txt could not be read, so its pages were left alone. Try again later.',
  site_unreachable: 'Site crawl (US$0): the site did not answer, so no page was read. Try again later.',
};

/** Why a crawl brought nothing. Whoever cancelled one knows. */
export function crawlProblem(job: EndedCrawl): string | null {
  if (job.state === 'cancelled') return null;
  return jobProblem(job) ?? ownEntry(UNREAD, jobString(job, 'outcome') ?? '') ?? null;
}

export function crawlSummary(job: EndedCrawl): string {
  const cancelled = jobProblem(job);
  if (cancelled) return cancelled;
  const findings = jobNumber(job, 'findingsStored');
  const pages = nullText(jobNumber(job, 'pagesCrawled'), (count) => plural(count, 'page'));
  const stored = nullText(findings, (count) => plural(count, 'finding'));
  const where = findings === 0 ? '' : ' They are under Opportunities, the important ones also in the Inbox.';
  return `Site crawl (US$0): ${pages} read, ${stored} stored.${where}`;
}
