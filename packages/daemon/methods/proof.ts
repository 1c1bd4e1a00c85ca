/*
 * Passes requests to add, import or delete proof of jobs on to the functions that do the work;
 * deletion tells deleteOwnerRecord which kind of record is meant.
 */
import { deleteOwnerRecord } from '../facts/delete-owner-record.ts';
import { addProof } from '../proof/add-proof.ts';
import { importJobHistory } from '../proof/import-job-history.ts';
import type { Handlers } from '../server/handler.ts';

export const proofHandlers = {
  'proof.add': (job, service, caller) => ({ item: addProof(service, job, caller) }),
  'proof.importCsv': (file, service, caller) => importJobHistory(service, file, caller),
  'proof.delete': (record, service) => deleteOwnerRecord(service, 'proof', record),
} satisfies Partial<Handlers>;
