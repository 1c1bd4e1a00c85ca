import { digestOf } from '#engine/storage/workspace/deleted-records.ts';

/** What a job says, to recognise it when it comes again. */
export function jobDigest(locality: string, day: string, summary: string): string {
  return digestOf('job', locality, day, summary);
}

/** Before the digest of a job that is now known by what it said before it was cleaned. */
export const INSTEAD_OF = '!';
