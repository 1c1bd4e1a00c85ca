import { digestOf } from '#engine/storage/workspace/deleted-records.ts';
import { suburbName } from '../sites/typed-place.ts';

/** What a job says, to recognise it when it comes again. */
export function jobDigest(locality: string, day: string, summary: string): string {
  return digestOf('job', locality, day, summary);
}

/** The same, and that with its suburb in one spelling, since another program may write "MT GRAVATT". */
export function jobDigests(locality: string, day: string, summary: string): string[] {
  return [jobDigest(locality, day, summary), jobDigest(suburbName(locality), day, summary)];
}

/** All by which a stored job is recognised, its own digest first. An export may lack the title that its summary begins with. */
export function digestsOfStored(locality: string, day: string, summary: string): string[] {
  const untitled = summary.replace(/^.*?\. /, '');
  return [...jobDigests(locality, day, summary), jobDigest(suburbName(locality), day, untitled)];
}

/** Before the digest of a job that is now known by what it said before it was cleaned. */
export const INSTEAD_OF = '!';
