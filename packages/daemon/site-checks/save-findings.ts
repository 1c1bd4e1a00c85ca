import {
  type FindingInput,
  foundBefore,
  listCrawlFindings,
  replaceFindingsForKind,
} from '#engine/storage/workspace/crawl-findings.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { HttpAnswer } from '../sources/http/http-client.ts';
import { type NoIndex, noIndexInWords } from '../sources/web/find-no-index.ts';
import { TURNED_AWAY } from '../sources/web/is-page.ts';

const UNWANTED = 'The home page asks search engines to leave it out';

/** Puts what is wrong with a home page that answers into the Inbox, and takes out what no longer is. */
export function saveFindings(
  workspace: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  answer: HttpAnswer,
  noIndex: NoIndex | null,
  runId: number | null,
): void {
  const findings = [wrongStatus(answer), noIndex && unwanted(noIndex)].filter((finding) => finding !== null);
  const found = findings.map((finding) => ({ ...finding, runId, pageUrl: answer.url }));
  // Whoever is turned away doesn't see the page, which may still ask to be left out. Not so with HTTP 202: that is a test
  // for robots, which asks to be left out itself, and earlier versions took it for the page.
  const before =
    answer.status >= 400 && TURNED_AWAY.includes(answer.status)
      ? listCrawlFindings(workspace, siteUid, { findingKind: 'health' }).filter(
          ({ title }) => title === UNWANTED,
        )
      : [];
  replaceFindingsForKind(workspace, siteUid, 'health', [...found, ...before.map(foundBefore)]);
}

type HomePageFinding = Omit<FindingInput, 'pageUrl' | 'runId'>;

function wrongStatus({ status }: HttpAnswer): HomePageFinding | null {
  if (status < 400) return null;
  const title = `The home page answers with HTTP ${status}`;
  const evidence = { httpStatus: status };
  return TURNED_AWAY.includes(status)
    ? {
        severity: 'medium',
        title,
        detail: 'The site may turn away only programs. Open it in a browser to see what visitors get.',
        evidence,
      }
    : {
        severity: 'high',
        title,
        detail: 'Visitors and search engines get an error instead of the page.',
        evidence,
      };
}

function unwanted(noIndex: NoIndex): HomePageFinding {
  return {
    severity: 'high',
    title: UNWANTED,
    detail: noIndexInWords(noIndex),
    // The Inbox tells the two kinds of finding apart by this member.
    evidence: { metaRobots: noIndex.says, where: noIndex.where },
  };
}
