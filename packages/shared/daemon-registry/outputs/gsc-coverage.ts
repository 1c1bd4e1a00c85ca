import { z } from 'zod';
import { whoseSearches } from '../../search/whose-figures.ts';
import { nullableCount, nullableString } from './building-blocks.ts';

/** How far Search Console data covers a site. */
export const gscCoverageSchema = z.object({
  state: z.enum(['no_property', 'connect_google', 'waiting', 'collecting', 'stopped', 'collected']),
  label: z.string(),
  property: nullableString,
  propertyKind: z.enum(['domain', 'url_prefix']).nullable(),
  filterScope: z.string(),
  ...whoseSearches,
  dataThrough: nullableString,
  coveredFrom: nullableString,
  missingDays: nullableCount,
  /** Days whose rows Google cut short. */
  truncatedPartitions: nullableCount,
  /** The properties that the site had before. */
  retiredSources: z.array(z.object({ property: nullableString, retiredAt: z.string() })),
  stoppedReason: nullableString,
  next: nullableString,
  resumeAfter: nullableString,
});
export type GscCoverage = z.infer<typeof gscCoverageSchema>;
