import { setImmediate as nextTurn } from 'node:timers/promises';
import { upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { ProofImportResult } from '#shared/daemon-registry/outputs/facts.ts';
import { plural } from '#shared/plain-number.ts';
import { actorOf, type Caller } from '../caller.ts';
import { Turns } from '../jobs/turns.ts';
import type { ServiceContext } from '../service-context.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import { PROOF_SOURCES } from './job-history-columns.ts';

/** Stored in a few milliseconds, between which others are answered. */
const JOBS_AT_ONCE = 200;

/** An export sent twice is read the second time once the first has been stored, and so adds nothing. */
const imports = new Turns();

/** Adds the finished jobs of an export as proof. Nothing that tells whose a job was is kept. */
export function importJobHistory(
  { stores: { workspace }, storeWork }: ServiceContext,
  input: DaemonInput<'proof.importCsv'>,
  caller: Caller,
): Promise<ProofImportResult> {
  const { siteUid } = input;
  const site = requireSite(workspace, { siteUid });
  const today = dayOfSite(site, new Date());
  return imports.take({ [siteUid]: 1 }, async () => {
    const history = await storeWork.read('readJobHistory', { ...input, today });
    const { detectedFormat, rowsParsed, jobs, cleaned, piiFieldsStripped, leftOut } = history;
    const source = PROOF_SOURCES[detectedFormat];
    const recordedBy = actorOf(caller);
    const changed = [...jobs.map((job) => ({ ...job, recordedBy })), ...cleaned];
    for (let at = 0; at < changed.length; at += JOBS_AT_ONCE) {
      joinWrites(workspace.db, () => {
        for (const job of changed.slice(at, at + JOBS_AT_ONCE)) {
          upsertLocalProofItem(workspace, { ...job, siteUid, source });
        }
      });
      await nextTurn();
    }
    return {
      siteUid,
      detectedFormat,
      rowsParsed,
      itemsImported: jobs.length,
      piiFieldsStripped,
      warnings: [...leftOut].map(([reason, count]) => {
        return `${plural(count, 'job was', 'jobs were')} left out: ${reason}.`;
      }),
    };
  });
}
