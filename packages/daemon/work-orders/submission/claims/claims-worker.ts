import { parentPort, workerData } from 'node:worker_threads';
import { ownGitPlace } from '../../../repositories/git-folder.ts';
import { auditClaims, type CheckedClaims } from './audit-claims.ts';
import type { WorkToAudit } from './audit-work.ts';
import { changedTexts } from './changed-text.ts';

const audits: CheckedClaims[] = [];
for (const { work, grounds } of workerData as readonly WorkToAudit[]) {
  const texts =
    'summary' in work
      ? [{ added: work.summary, removed: '' }]
      : await changedTexts(ownGitPlace(work.mirror), work.files);
  audits.push(auditClaims(texts, grounds));
}
parentPort!.postMessage(audits);
