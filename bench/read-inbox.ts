import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { type FindingInput, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { type Benchmark, benchFolder, compare, milliseconds, timed } from './support/benchmark.ts';
import { runService } from './support/running-service.ts';

const SITES = 60;
const PAGES = 300;
const RULES = 8;

export default {
  name: `Ask for the Inbox of ${SITES} sites whose crawls found ${(SITES * PAGES * RULES) / 1000},000 faults`,
  aim: 'under 150 ms',
  async measure() {
    using folder = benchFolder();
    const file = await fill(folder.path);
    await using service = await runService(folder.path);
    const ask = async () => {
      const started = performance.now();
      await service.client.call('inbox.list', { limit: 500 });
      return performance.now() - started;
    };
    const store = new WorkspaceStore(file, true);
    const { ours, plain } = await compare(ask, () => timed(() => readPlainly(store)));
    store.close();
    return {
      figure: milliseconds(ours),
      comparison: `${milliseconds(plain)} to count the same faults in plain SQLite`,
      met: ours < 150,
    };
  },
} satisfies Benchmark;

async function fill(dataDir: string): Promise<string> {
  const manager = await WorkspaceManager.open({ dataDir });
  const { workspace, activeWorkspaceDbPath } = manager;
  for (let number = 0; number < SITES; number += 1) {
    const url = `https://site-${number}.example/`;
    const { site_uid: siteUid } = upsertSite(workspace, { slug: `site-${number}`, name: url, url });
    const findings = Array.from({ length: PAGES * RULES }, (_, index): FindingInput => {
      const rule = `rule-${index % RULES}`;
      return {
        pageUrl: `${url}suburbs/page-${Math.floor(index / RULES)}`,
        severity: index % 2 === 0 ? 'medium' : 'info',
        title: 'A fault of the page',
        detail: 'What is wrong with it, in a sentence.',
        evidence: { rule },
      };
    });
    replaceFindingsForKind(workspace, siteUid, 'crawl', findings);
  }
  manager.close();
  return activeWorkspaceDbPath;
}

function readPlainly({ db }: WorkspaceStore): void {
  db.prepare(
    `SELECT site_uid, evidence_json ->> 'rule' AS rule, count(DISTINCT page_url) FROM crawl_findings
     WHERE resolved_at IS NULL GROUP BY site_uid, rule`,
  ).all();
}
