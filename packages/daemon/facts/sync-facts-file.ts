import { createHash } from 'node:crypto';
import { listAgentFacts, saveAgentFacts } from '#engine/storage/workspace/agent-facts.ts';
import { listDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import { listVerifiedFacts, upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type {
  FactsFileChange,
  FactsFileSyncResult,
  VerifiedFactRow,
} from '#shared/daemon-registry/outputs/facts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Caller } from '../caller.ts';
import { assertShortEnough } from '../server/record-size.ts';
import type { Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { factDigest } from './fact-digest.ts';
import { FACT_SOURCE_TRUST_RANK } from './fact-sources.ts';
import { FACTS_FILE, FactsFile } from './facts-file.ts';
import { valueTyped } from './save-fact.ts';

/** Reads the facts file into the site's facts, writes them into the file, or does one after the other. */
export function syncFactsFile(
  { stores }: Stored,
  { siteUid, direction, dryRun = false, revision }: DaemonInput<'facts.syncFile'>,
  caller: Caller,
): FactsFileSyncResult {
  const { workspace } = stores;
  using file = new FactsFile(requireSite(workspace, { siteUid }));
  return joinWrites(workspace.db, () => {
    const inFile = file.facts();
    const found = direction === 'push' ? [] : factsToRead(workspace, siteUid, inFile, direction);
    const pulled = found.filter(({ isKept }) => !isKept);
    const changes = [...pulled, ...found.filter(({ isKept }) => isKept)].flatMap(changeBy);
    const seen = createHash('sha256').update(JSON.stringify(changes)).digest('hex');
    const result = { siteUid, filePath: file.path, direction, pulledCount: pulled.length };
    if (dryRun) return { ...result, pushedCount: 0, changes, revision: seen };
    if (revision !== undefined && revision !== seen) throw changedSince();
    for (const { factKey, value, standing } of pulled) {
      upsertVerifiedFact(workspace, {
        siteUid,
        factKey,
        value,
        sourceKind: 'site_facts_file',
        sourceRef: FACTS_FILE,
        // The file can't say until when a fact holds, so the same fact still holds as long as it did.
        expiresAt: standing?.value_json === JSON.stringify(value) ? standing.expires_at : null,
      });
    }
    const written = listAgentFacts(workspace, siteUid, 'written');
    const news = new Set(changes.map(({ factKey, after }) => factDigest(factKey, after)));
    // What is new in the file is somebody else's word, also if an agent said so once.
    const ofAgents = listAgentFacts(workspace, siteUid, 'recorded').difference(news.difference(written));
    saveAgentFacts(workspace, siteUid, 'recorded', ofAgents);

    const before: Facts = inFile ?? new Map();
    const pushed = direction === 'pull' ? null : factsToWrite(workspace, siteUid, before, caller, written);
    // Not what the file says already: the owner may be changing that just now.
    const added = new Map([...(pushed ?? [])].filter(([key, value]) => !isSame(value, before.get(key))));
    const after = digestsOf(new Map([...before, ...added]));
    const writtenNow = written.union(ofAgents.intersection(digestsOf(added))).intersection(after);
    saveAgentFacts(workspace, siteUid, 'written', writtenNow);
    if (pushed) file.write(added);
    return { ...result, pushedCount: pushed?.size ?? 0 };
  });
}

type Facts = ReadonlyMap<string, unknown>;

interface FactInFile {
  factKey: string;
  value: unknown;
  /** The site's fact with its key. */
  standing: VerifiedFactRow | undefined;
  /** Whether that one stays, since it is from a more trusted source than the file. */
  isKept: boolean;
}

/** What the owner deleted stays away until the file says otherwise. */
function factsToRead(
  workspace: WorkspaceStore,
  siteUid: string,
  inFile: Facts | null,
  direction: 'pull' | 'both',
): FactInFile[] {
  if (!inFile && direction === 'pull') {
    throw new AppError(
      'not_found',
      `There is no ${FACTS_FILE} in the site's code folder.`,
      { reason: 'facts_file_missing' },
      'Push the facts to make one.',
    );
  }
  const known = new Map(listVerifiedFacts(workspace, siteUid).map((fact) => [fact.fact_key, fact]));
  const deleted = new Set(listDeletedRecords(workspace, siteUid));
  return [...(inFile ?? [])].flatMap(([factKey, value]) => {
    const standing = known.get(factKey);
    const said = JSON.stringify(value);
    // What the owner typed in the window was deleted as text, also a number.
    const isDeleted = [said, JSON.stringify(said)].some((text) => deleted.has(factDigest(factKey, text)));
    if (!standing && isDeleted) return [];
    const trust = standing ? FACT_SOURCE_TRUST_RANK[standing.source_kind] : 0;
    const isKept = trust > FACT_SOURCE_TRUST_RANK.site_facts_file;
    if (!isKept) assertShortEnough({ factKey, value }, `The fact “${cutText(factKey, 80)}” in ${FACTS_FILE}`);
    return { factKey, value, standing, isKept };
  });
}

function changeBy({ factKey, value, standing, isKept }: FactInFile): FactsFileChange[] {
  const [before, after] = [standing?.value_json ?? null, JSON.stringify(value)];
  // One that is taken becomes the file's own number or list, which is a change.
  const isTold = isKept ? !isSame(JSON.parse(before!), value) : before !== after;
  return isTold ? [{ factKey, before, after, ...(isKept && { isKept }) }] : [];
}

function changedSince(): AppError {
  return new AppError(
    'conflict',
    `${FACTS_FILE} or the site's facts have changed since you were asked. Nothing was changed.`,
    { reason: 'stale_revision' },
    'Look at the changes again.',
  );
}

/** Whatever others say in the file, an agent leaves there: the owner may have corrected it since it was read. */
function factsToWrite(
  workspace: WorkspaceStore,
  siteUid: string,
  inFile: Facts,
  caller: Caller,
  written: ReadonlySet<string>,
): Facts {
  const facts = listVerifiedFacts(workspace, siteUid).filter(({ fact_key, value_json }) => {
    if (fact_key.startsWith('$')) return false;
    if (caller.role === 'owner' || !inFile.has(fact_key)) return true;
    const said = JSON.stringify(inFile.get(fact_key));
    return said === value_json || written.has(factDigest(fact_key, said));
  });
  return new Map(facts.map(({ fact_key, value_json }) => [fact_key, JSON.parse(value_json)]));
}

function digestsOf(facts: Facts): Set<string> {
  return new Set([...facts].map(([factKey, value]) => factDigest(factKey, JSON.stringify(value))));
}

/** Also where the owner typed the file's number or list in the window. */
function isSame(value: unknown, inFile: unknown): boolean {
  const said = JSON.stringify(inFile);
  return JSON.stringify(valueTyped(value, said)) === said;
}
