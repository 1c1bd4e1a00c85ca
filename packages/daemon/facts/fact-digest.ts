import { digestOf } from '#engine/storage/workspace/deleted-records.ts';

/** What a fact says, to recognise it when it comes again. */
export function factDigest(factKey: string, valueJson: string): string {
  return digestOf('fact', factKey, valueJson);
}
