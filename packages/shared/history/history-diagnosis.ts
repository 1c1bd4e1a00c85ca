import { z } from 'zod';

/** What changed between two periods of a site's history, in plain words. */

export const sourceCoverageSchema = z.enum(['unlinked', 'missing', 'partial', 'sparse', 'complete']);
export type SourceCoverage = z.infer<typeof sourceCoverageSchema>;

/** One line, whether a headline or the title of a finding. */
export const headlineSchema = z.string().max(96);
export const nextStepSchema = z.string().max(180);

export const findingSchema = z.strictObject({
  metric: z.enum([
    'clicks',
    'impressions',
    'ctrPercent',
    'position',
    'sessions',
    'aiSessions',
    'indexable',
    'homeStatus',
    'mobileLcpMs',
    'bingIndexed',
  ]),
  direction: z.enum(['gain', 'loss', 'check']),
  previous: z.number().nullable(),
  current: z.number(),
  title: headlineSchema,
  detail: z.string().max(224),
  next: nextStepSchema,
});
export type HistoryFinding = z.infer<typeof findingSchema>;
/** Takes what a look at the figures came to, which may be nothing. */
export type AddFinding = (finding: HistoryFinding | null) => void;

export const historyDiagnosisSchema = z.strictObject({
  state: z.enum(['changed', 'steady', 'insufficient']),
  coverage: z.strictObject({
    search: sourceCoverageSchema,
    organic: sourceCoverageSchema,
    aiTraffic: sourceCoverageSchema,
  }),
  headline: headlineSchema,
  next: nextStepSchema,
  findings: z.array(findingSchema).max(6),
  /** Events of the site that may explain the change. */
  context: z
    .array(
      z.strictObject({ date: z.iso.date(), kind: z.enum(['release', 'page_change', 'crawl', 'health']) }),
    )
    .max(4),
  caveats: z.array(z.string().max(200)).max(4),
});
export type HistoryDiagnosis = z.infer<typeof historyDiagnosisSchema>;
