import { listDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import { listVerifiedFacts, upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { FactsFileSyncResult } from '#shared/daemon-registry/outputs/facts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { assertShortEnough } from '../server/record-size.ts';
import type { Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { factDigest } from './fact-digest.ts';
import { FACT_SOURCE_TRUST_RANK } from './fact-sources.ts';
import { FACTS_FILE, FactsFile } from './facts-file.ts';

/** Reads the facts file into the site's facts, writes them into the file, or does one after the other. */
export function syncFactsFile(
  { stores }: Stored,
  { siteUid, direction }: DaemonInput<'facts.syncFile'>,
): FactsFileSyncResult {
  const { workspace } = stores;
  const file = new FactsFile(requireSite(workspace, { siteUid }));
  return joinWrites(workspace.db, () => {
    const pulledCount = direction === 'push' ? 0 : pull(workspace, siteUid, file, direction);
    const pushedCount = direction === 'pull' ? 0 : push(workspace, siteUid, file);
    return { siteUid, filePath: file.path, direction, pulledCount, pushedCount };
  });
}

/** Facts from a more trusted source than the file stay, and what the owner deleted stays away until the file says otherwise. */
function pull(
  workspace: WorkspaceStore,
  siteUid: string,
  file: FactsFile,
  direction: 'pull' | 'both',
): number {
  const facts = file.facts();
  if (!facts && direction === 'pull') {
    throw new AppError(
      'not_found',
      `There is no ${FACTS_FILE} in the site's code folder.`,
      { reason: 'facts_file_missing' },
      'Push the facts to make one.',
    );
  }
  const standing = new Map(listVerifiedFacts(workspace, siteUid).map((fact) => [fact.fact_key, fact]));
  const deleted = new Set(listDeletedRecords(workspace, siteUid));
  let pulled = 0;
  for (const [factKey, value] of facts ?? []) {
    const fact = standing.get(factKey);
    if (fact && FACT_SOURCE_TRUST_RANK[fact.source_kind] > FACT_SOURCE_TRUST_RANK.site_facts_file) continue;
    if (!fact && deleted.has(factDigest(factKey, JSON.stringify(value)))) continue;
    assertShortEnough({ factKey, value }, `The fact “${cutText(factKey, 80)}” in ${FACTS_FILE}`);
    upsertVerifiedFact(workspace, {
      siteUid,
      factKey,
      value,
      sourceKind: 'site_facts_file',
      sourceRef: FACTS_FILE,
      // The file can't say until when a fact holds, so the same fact still holds as long as it did.
      expiresAt: fact?.value_json === JSON.stringify(value) ? fact.expires_at : null,
    });
    pulled += 1;
  }
  return pulled;
}

function push(workspace: WorkspaceStore, siteUid: string, file: FactsFile): number {
  const facts = listVerifiedFacts(workspace, siteUid).filter(({ fact_key }) => !fact_key.startsWith('$'));
  file.write(new Map(facts.map(({ fact_key, value_json }) => [fact_key, JSON.parse(value_json)])));
  return facts.length;
}
