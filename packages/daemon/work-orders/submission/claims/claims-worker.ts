import { parentPort, workerData } from 'node:worker_threads';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import { ownGitPlace } from '../../../repositories/git-folder.ts';
import { auditClaims } from './audit-claims.ts';
import type { WorkToAudit } from './audit-work.ts';
import { changedTexts } from './changed-text.ts';

const audits: ClaimAudit[] = [];
for (const { work, grounds } of workerData as readonly WorkToAudit[]) {
  const texts =
    'summary' in work
      ? [{ added: work.summary, removed: '' }]
      : await changedTexts(ownGitPlace(work.mirror), work.files);
  audits.push(auditClaims(texts, grounds));
}
parentPort!.postMessage(audits);
