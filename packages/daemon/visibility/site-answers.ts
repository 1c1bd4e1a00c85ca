import {
  listBatchAnswers,
  listVisibilityObservations,
  type VisibilityObservationRow,
} from '#engine/storage/workspace/visibility-observations.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type {
  VisibilityPromptSummary,
  VisibilitySample,
} from '#shared/daemon-registry/outputs/visibility.ts';
import { roomInAnswer } from '../server/record-size.ts';
import type { Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { awaitedAnswers } from './awaited-answers.ts';
import { answerCost, boughtBatches } from './bought-batches.ts';
import { sampleOf } from './sample-of.ts';

const MOST_SAMPLES = 500;

/** What AI assistants answered about a site's business, newest first, and summed up. */
export function siteAnswers(
  { stores }: Stored,
  { siteUid, engine, limit = MOST_SAMPLES }: DaemonInput<'visibility.list'>,
): DaemonOutput<'visibility.list'> {
  const { workspace, dfs } = stores;
  requireSite(workspace, { siteUid });
  const batches = boughtBatches(dfs, siteUid);
  const toSample = (row: VisibilityObservationRow) => sampleOf(row, batches.get(row.batch_id));
  const listed = listVisibilityObservations(workspace, siteUid, { engine, limit });
  // The list can end within a batch, and its rates are those of all its answers.
  const whole = listBatchAnswers(workspace, siteUid, { engine, batchIds: listed.map((row) => row.batch_id) });
  const arrived = summariesOf(whole.map(toSample));
  // Where a batch has come in part, what is there is told.
  const awaited = awaitedAnswers(dfs, siteUid, engine).filter(
    (one) => !arrived.some((other) => other.batchId === one.batchId && isSameQuestion(one, other)),
  );
  const hasRoom = roomInAnswer();
  return {
    summaries: [...awaited, ...arrived].filter(hasRoom),
    samples: listed.map(toSample).filter(hasRoom),
    costProof: answerCost(dfs),
  };
}

function isSameQuestion(one: VisibilityPromptSummary, other: VisibilityPromptSummary): boolean {
  return one.engine === other.engine && normalizeKeyword(one.prompt) === normalizeKeyword(other.prompt);
}

/**
 * One for each prompt and engine, of the latest batch alone: older answers would hide what changed. Answers from another
 * place, or copied by hand, are another matter and have a summary of their own.
 */
function summariesOf(samples: readonly VisibilitySample[]): VisibilityPromptSummary[] {
  const ofPrompts = Map.groupBy(samples, ({ prompt }) => normalizeKeyword(prompt));
  return [...ofPrompts.values()].flatMap((asked) => {
    const ways = Map.groupBy(asked, (sample) =>
      JSON.stringify([sample.engine, sample.source, sample.location_code]),
    );
    return [...ways.values()].map((answers) =>
      summaryOf(answers.filter(({ batch_id }) => batch_id === answers[0]!.batch_id)),
    );
  });
}

/** Sums up the answers to one question, which come newest first. */
export function summaryOf(answers: readonly VisibilitySample[]): VisibilityPromptSummary {
  const { site_uid, prompt, engine, batch_id, location_code, observed_at } = answers[0]!;
  const inOrder = answers.toSorted((a, b) => a.sample_index - b.sample_index);
  const mentions = judged(answers.map(({ mentioned }) => mentioned));
  const links = judged(answers.map(({ cited }) => cited));
  return {
    siteUid: site_uid,
    prompt,
    engine,
    batchId: batch_id,
    locationCode: location_code,
    mentionedCount: mentions.count,
    citedCount: links.count,
    totalRuns: answers.length,
    mentionRate: mentions.rate,
    citationRate: links.rate,
    confidenceLabel: confidenceLabel(mentions, answers.length),
    matchedEntities: [...new Set(answers.flatMap(({ matched_entities }) => matched_entities))],
    topCompetitors: named(answers),
    citations: [...new Set(inOrder.flatMap(({ citations }) => citations))],
    answerBlobSha256s: inOrder.flatMap(({ answer_blob_sha256 }) => answer_blob_sha256 ?? []),
    latestObservedAt: observed_at,
  };
}

interface Judged {
  count: number;
  assessed: number;
  /** Null while no answer was assessed. */
  rate: number | null;
}

function judged(flags: readonly (number | null)[]): Judged {
  const known = flags.filter((flag) => flag !== null);
  const count = known.filter(Boolean).length;
  return { count, assessed: known.length, rate: known.length > 0 ? count / known.length : null };
}

function confidenceLabel({ count, assessed }: Judged, runs: number): string {
  const unknown = runs - assessed;
  if (assessed === 0) return `${unknown} not assessed`;
  return `${count}/${assessed} runs${unknown > 0 ? ` · ${unknown} not assessed` : ''}`;
}

/** The others that the answers name, the most often named first. */
function named(answers: readonly VisibilitySample[]): VisibilityPromptSummary['topCompetitors'] {
  const names = Map.groupBy(
    answers.flatMap(({ competitors }) => [...new Set(competitors)]),
    (name) => name,
  );
  return [...names]
    .map(([entity, times]) => ({ entity, count: times.length }))
    .sort((a, b) => b.count - a.count);
}
