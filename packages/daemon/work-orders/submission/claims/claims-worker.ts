import { parentPort, workerData } from 'node:worker_threads';
import { ownGitPlace } from '../../../repositories/git-folder.ts';
import { auditClaims, type CheckedClaims } from './audit-claims.ts';
import type { WorkToAudit } from './audit-work.ts';
import { changedTexts } from './changed-text.ts';
import { claimsForPages } from './new-claims.ts';
import { pageTexts } from './page-texts.ts';

const audits: CheckedClaims[] = [];
for (const { work, grounds: alone } of workerData as readonly WorkToAudit[]) {
  // Works that are told together ask for no fact under one key either.
  const asked = Object.assign({}, alone.asked, ...audits.map(({ factsToSave }) => factsToSave));
  const grounds = { ...alone, asked };
  audits.push(
    'summary' in work
      ? auditClaims(pageTexts(work.summary, work.pages), grounds, claimsForPages)
      : auditClaims(await changedTexts(ownGitPlace(work.mirror), work.files), grounds),
  );
}
parentPort!.postMessage(audits);
