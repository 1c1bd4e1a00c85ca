/*
 * Extends the service's portfolio row and its coverage record. Parsing also fills gaps: a missing
 * tag list becomes empty and a missing coverage becomes null, so readers of a parsed row needn't
 * test those for undefined.
 */
import { z } from 'zod';
import { nullableNumber, nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { gscCoverageSchema as serviceGscCoverageSchema } from '#shared/daemon-registry/outputs/gsc-coverage.ts';
import { portfolioRowSchema as servicePortfolioRowSchema } from '#shared/daemon-registry/outputs/portfolio.ts';
import { nullUnlessGiven, texts } from '../building-blocks.ts';
import { provenanceSchema } from './provenance.ts';

/**
 * resumeAfter may be absent, null or text, but a key set to undefined is refused.
 */
export const gscCoverageSchema = serviceGscCoverageSchema.extend({
  resumeAfter: nullableString.exactOptional(),
});
export type GscCoverage = z.infer<typeof gscCoverageSchema>;

/**
 * Only a missing or undefined value becomes false; null still fails. has_ga4 doesn't use this, so
 * its absence stays distinct from false.
 */
const falseUnlessGiven = z.boolean().default(false);

/** The service's row with what the site's record adds to it. */
export const portfolioRowSchema = servicePortfolioRowSchema.extend({
  tags: texts.default([]),
  has_gbp: falseUnlessGiven,
  has_local_grid: falseUnlessGiven,
  has_ga4: z.boolean().exactOptional(),
  /** The site counts its enquiries itself. */
  has_lead_receipts: falseUnlessGiven,
  verified_enquiries_28d: nullableNumber.default(null),
  verified_won_28d: nullUnlessGiven.count,
  verified_pending_28d: nullUnlessGiven.count,
  verified_lost_28d: nullUnlessGiven.count,
  /** A freeze may have no end date. */
  has_active_freeze: falseUnlessGiven,
  gsc_coverage: gscCoverageSchema.nullable().default(null),
  provenance: provenanceSchema.exactOptional(),
});
export type PortfolioRow = z.infer<typeof portfolioRowSchema>;
