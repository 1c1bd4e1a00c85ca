import { parentPort, workerData } from 'node:worker_threads';
import { ownGitPlace } from '../../../repositories/git-folder.ts';
import { auditClaims } from './audit-claims.ts';
import type { HandedWork } from './audit-work.ts';
import { changedTexts } from './changed-text.ts';
import type { Grounds } from './grounds.ts';

const { work, grounds } = workerData as { work: HandedWork; grounds: Grounds };
const texts =
  'summary' in work
    ? [{ added: work.summary, removed: '' }]
    : await changedTexts(ownGitPlace(work.mirror), work.files);
parentPort!.postMessage(auditClaims(texts, grounds));
