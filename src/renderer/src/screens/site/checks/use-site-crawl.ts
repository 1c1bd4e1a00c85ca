import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { followJob } from '../../../jobs/follow-job.ts';
import { crawlProblem, crawlSummary } from './crawl-words.ts';

/** Enough for most local businesses' whole site */
const MOST_PAGES = 25;

/** Reads the site's pages, and says at the end what that brought. */
export function useSiteCrawl(siteUid: string) {
  const { run, isBusy } = useAct('The site crawl failed.', { on: `crawl ${siteUid}` });
  const notices = useNotices();
  const crawl = () =>
    run(async () => {
      const { job } = await invoke('crawl.run', { siteUid, maxPages: MOST_PAGES });
      notices.tell('Site crawl (US$0) queued…', { tone: 'data' });
      const ended = await followJob(job.id);
      const problem = crawlProblem(ended);
      if (problem) throw new Error(problem);
      notices.tell(crawlSummary(ended));
    });
  return { crawl, isBusy };
}
