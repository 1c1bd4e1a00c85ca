import { z } from 'zod';
import {
  intSchema,
  nonNegativeIntSchema,
  positiveIntSchema,
  rankCheckKindSchema,
  visibilityEngineSchema,
  visibilitySourceSchema,
} from '../daemon-registry/primitives.ts';
import { competitorPageFieldSchema, competitorPageStateSchema } from './competitor-history.ts';

/** What changed for each competing domain in the saved checks. No page's address is in it. */

export const rivalMonitorInput = z.strictObject({ siteUid: z.string().min(1) });

const instantSchema = z.iso.datetime({ offset: true });

export const rivalPageSchema = z.strictObject({
  /** The page's place in the site's competitor history, from 1. */
  row: positiveIntSchema,
  state: competitorPageStateSchema,
  fields: z.array(competitorPageFieldSchema),
  htmlChanged: z.boolean().nullable(),
  lastStatus: intSchema,
  lastCheckedAt: instantSchema,
  previousAt: instantSchema.nullable(),
  currentAt: instantSchema.nullable(),
});
export type RivalPage = z.infer<typeof rivalPageSchema>;

const comparedSample = {
  previousAt: instantSchema.nullable(),
  currentAt: instantSchema,
  /** Numbers the check within this answer only. */
  sample: positiveIntSchema,
};

/** A missing position is no evidence that the rival lost it. */
export const rivalRankSchema = z.strictObject({
  ...comparedSample,
  kind: rankCheckKindSchema,
  previous: positiveIntSchema.nullable(),
  current: positiveIntSchema.nullable(),
});
export type RivalRank = z.infer<typeof rivalRankSchema>;

const citationCountsSchema = z.strictObject({ cited: nonNegativeIntSchema, samples: positiveIntSchema });

export const rivalAnswerSchema = z.strictObject({
  ...comparedSample,
  engine: visibilityEngineSchema,
  source: visibilitySourceSchema,
  previous: citationCountsSchema.nullable(),
  current: citationCountsSchema,
  comparable: z.boolean(),
});
export type RivalAnswer = z.infer<typeof rivalAnswerSchema>;

export const rivalSchema = z.strictObject({
  domain: z.string().min(1).max(253),
  latestAt: instantSchema,
  stale: z.boolean(),
  /** Counts the rows beyond the lists too. */
  changes: nonNegativeIntSchema,
  omitted: nonNegativeIntSchema,
  pages: z.array(rivalPageSchema).max(6),
  ranks: z.array(rivalRankSchema).max(6),
  answers: z.array(rivalAnswerSchema).max(6),
});
export type Rival = z.infer<typeof rivalSchema>;

export const rivalMonitorSchema = z.strictObject({
  siteUid: z.string(),
  timeZone: z.string(),
  asOf: instantSchema,
  staleAfterDays: positiveIntSchema,
  /** Only the most recent checks were read. */
  limited: z.boolean(),
  omittedDomains: nonNegativeIntSchema,
  coverage: z.strictObject({
    pages: nonNegativeIntSchema,
    rankChecks: nonNegativeIntSchema,
    answers: nonNegativeIntSchema,
    excludedAnswers: nonNegativeIntSchema,
  }),
  rivals: z.array(rivalSchema).max(25),
});
export type RivalMonitor = z.infer<typeof rivalMonitorSchema>;

export interface RivalChanges {
  checked: number;
  /** The checked rows that have two known points. */
  compared: number;
  changed: number;
}

type Measured = { at: string; compared: boolean; changed: boolean };

/** Counts what was checked for a rival between two instants, both included. A bound that is left out leaves that side open. */
export function rivalChanges(
  { pages, ranks, answers }: Pick<Rival, 'pages' | 'ranks' | 'answers'>,
  from?: string,
  through?: string,
): RivalChanges {
  const first = from === undefined ? Number.NEGATIVE_INFINITY : Date.parse(from);
  const last = through === undefined ? Number.POSITIVE_INFINITY : Date.parse(through);
  const measured = [...pages.map(ofPage), ...ranks.map(ofRank), ...answers.map(ofAnswer)];
  const checked = measured.filter(({ at }) => Date.parse(at) >= first && Date.parse(at) <= last);
  const compared = checked.filter((row) => row.compared);
  return {
    checked: checked.length,
    compared: compared.length,
    changed: compared.filter(({ changed }) => changed).length,
  };
}

/** How much more often a rival is cited than before, in whole numbers. Null when the two samples can't be compared. */
export function citationChange({ comparable, previous, current }: RivalAnswer): number | null {
  if (!comparable || !previous) return null;
  return current.cited * previous.samples - previous.cited * current.samples;
}

function ofPage({ state, previousAt, currentAt, lastCheckedAt }: RivalPage): Measured {
  return {
    at: currentAt ?? lastCheckedAt,
    compared: previousAt !== null && currentAt !== null,
    changed: state === 'changed' || state === 'review',
  };
}

function ofRank({ previous, current, currentAt }: RivalRank): Measured {
  return {
    at: currentAt,
    compared: previous !== null && current !== null,
    changed: previous !== current,
  };
}

function ofAnswer(answer: RivalAnswer): Measured {
  const change = citationChange(answer);
  return { at: answer.currentAt, compared: change !== null, changed: change !== 0 };
}
