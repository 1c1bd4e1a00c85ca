import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import type { WorkOrderDraft } from '../../work-orders/work-order-draft.ts';
import { complete, type DeclinedPage, isCompared } from '../report-words.ts';

const LONGEST_PATH = 120;

/** A Work Order for a page that surely lost clicks, and that may change; null for any other. */
export function investigationDraft(report: InvestigationDto, page: DeclinedPage): WorkOrderDraft | null {
  const { stale, pageCoverage, days } = report;
  if (!isCompared(report) || stale || page.freeze.active || page.clicksChange >= 0) return null;
  if (pageCoverage.filterScope !== 'unfiltered' || !complete(pageCoverage, days)) return null;
  const path = plainPath(page.key);
  if (path === null) return null;
  return {
    kind: 'page_refresh',
    title: `Investigate lost Google clicks on ${path === '/' ? 'the home page' : path.slice(0, LONGEST_PATH)}`,
    targetUrl: page.key,
    rationale:
      'Review the decline in worldwide page clicks. Check the affected searches and release history before proposing a change.',
    investigation: {
      path,
      preStart: report.previous.startDate,
      preEnd: report.previous.endDate,
      preClicks: page.previous.clicks,
      postStart: report.current.startDate,
      postEnd: report.current.endDate,
      postClicks: page.current.clicks,
    },
  };
}

/** Null for an address that can't be a Work Order's target. Where one is typed, a comma parts two of them. */
function plainPath(address: string): string | null {
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return null;
  return /[?#,]/.test(address) ? null : url.pathname;
}
