import { deleteOwnerRecord } from '../facts/delete-owner-record.ts';
import { addProof } from '../proof/add-proof.ts';
import { importJobHistory } from '../proof/import-job-history.ts';
import type { Handlers } from '../server/handler.ts';

export const proofHandlers = {
  'proof.add': (job, service) => ({ item: addProof(service, job) }),
  'proof.importCsv': (file, service) => importJobHistory(service, file),
  'proof.delete': (record, service) => deleteOwnerRecord(service, 'proof', record),
} satisfies Partial<Handlers>;
