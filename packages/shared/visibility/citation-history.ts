import { normalizeDomain, normalizeKeyword } from '../canonical-text.ts';
import type { VisibilitySample } from '../daemon-registry/outputs/visibility.ts';

/** How many answers say something, of those that were assessed for it. */
export interface AnswerCount {
  /** Null when none was assessed. */
  count: number | null;
  assessed: number;
  unknown: number;
}

/** The answers to one question, asked in one way at one time. */
export interface AnswerBatch {
  observedAt: string;
  state: 'ready' | 'partial' | 'cached' | 'unverified';
  expected: number | null;
  received: number;
  citations: AnswerCount;
  mentions: AnswerCount;
  /** The hosts that the answers link to. */
  domains: string[];
  samples: VisibilitySample[];
}

/** The two latest batches of one question, and whether they can be compared. */
export interface CitationComparison {
  prompt: string;
  engine: VisibilitySample['engine'];
  locationCode: number | null;
  source: VisibilitySample['source'];
  languageCode: string | null;
  forceWebSearch: boolean | null;
  state: 'incomplete' | 'baseline' | 'same_time' | 'unassessed' | 'compared';
  current: AnswerBatch;
  previous: AnswerBatch | null;
  /** Null, like those removed, when an answer's links are unknown. */
  addedDomains: string[] | null;
  removedDomains: string[] | null;
}

const LONGEST_HOST = 254;

/** How often AI assistants linked to a site and named it, question by question: those that can be compared first. */
export function citationHistory(siteUid: string, samples: readonly VisibilitySample[]): CitationComparison[] {
  const own = samples.filter(({ site_uid }) => site_uid === siteUid).map(withoutGuess);
  const loaded = Map.groupBy(own, ({ batch_id }) => batch_id);
  return [...Map.groupBy(own, scopeOf).values()]
    .map((asked) =>
      compare(
        [...Map.groupBy(asked, ({ batch_id }) => batch_id)].map(([id, answers]) =>
          batch(answers, loaded.get(id)!.length),
        ),
      ),
    )
    .sort(inOrder);
}

/** `loaded` counts the samples that are there of the same batch, whatever they were asked. */
export function batch(samples: readonly VisibilitySample[], loaded: number): AnswerBatch {
  const sorted = samples.toSorted((a, b) => a.sample_index - b.sample_index);
  const first = sorted[0]!;
  const latest = sorted.reduce((pick, next) =>
    Date.parse(pick.observed_at) >= Date.parse(next.observed_at) ? pick : next,
  );
  return {
    observedAt: latest.observed_at,
    state: stateOf(sorted, loaded),
    expected: first.source === 'manual' ? 1 : (receiptOf(first)?.expected ?? null),
    received: sorted.length,
    citations: countOf(sorted.map(({ cited }) => cited)),
    mentions: countOf(sorted.map(({ mentioned }) => mentioned)),
    domains: [
      ...new Set(sorted.flatMap(({ citations }) => citations.flatMap((raw) => hostname(raw) ?? []))),
    ].sort(),
    samples: sorted,
  };
}

/** The host that a cited address is on. Nothing else of the address is kept. */
export function hostname(raw: string): string | null {
  const text = raw.trim();
  const isBare = text.split(/[/:?#]/, 1)[0]!.includes('.');
  if (!isBare && !/^(https?:)?\/\//i.test(text)) return null;
  const url = URL.parse(isBare ? `https://${text}` : text.startsWith('//') ? `https:${text}` : text);
  if (!url || url.username || url.password || url.hostname.length > LONGEST_HOST) return null;
  return normalizeDomain(url.hostname) || null;
}

/** An answer that nobody looked through for the business, and that names no source, wasn't judged for links either. */
export function withoutGuess(sample: VisibilitySample): VisibilitySample {
  const isGuess = sample.mentioned === null && sample.cited === 0 && sample.citations.length === 0;
  return isGuess ? { ...sample, cited: null } : sample;
}

/** Only what was bought has a receipt that counts. */
function receiptOf({ source, batch_evidence }: VisibilitySample) {
  return source === 'dfs_llm_scraper' ? batch_evidence : undefined;
}

function scopeOf(sample: VisibilitySample): string {
  const { engine, source, location_code, prompt } = sample;
  const { languageCode = null, forceWebSearch = null } = receiptOf(sample) ?? {};
  return JSON.stringify([
    engine,
    source,
    location_code,
    normalizeKeyword(prompt),
    languageCode,
    forceWebSearch,
  ]);
}

function stateOf(samples: readonly VisibilitySample[], loaded: number): AnswerBatch['state'] {
  const first = samples[0]!;
  const hasTimes = samples.every(({ observed_at }) => !Number.isNaN(Date.parse(observed_at)));
  if (!first.batch_id || first.location_code === null || !hasTimes) return 'unverified';
  if (first.source === 'manual') return samples.length === 1 ? 'ready' : 'partial';
  const receipt = receiptOf(first);
  if (!receipt?.languageCode || receipt.forceWebSearch === null) return 'unverified';
  if (receipt.cacheHits > 0) return 'cached';
  const isWhole =
    samples.length === receipt.expected &&
    samples.every((sample, index) => {
      const own = receiptOf(sample);
      return (
        sample.sample_index === index + 1 &&
        own?.expected === receipt.expected &&
        own.total === loaded &&
        own.cacheHits === 0
      );
    });
  return isWhole ? 'ready' : 'partial';
}

function countOf(flags: readonly (number | null)[]): AnswerCount {
  const assessed = flags.filter((flag) => flag === 0 || flag === 1);
  return {
    count: assessed.length > 0 ? assessed.filter((flag) => flag === 1).length : null,
    assessed: assessed.length,
    unknown: flags.length - assessed.length,
  };
}

function compare(batches: AnswerBatch[]): CitationComparison {
  // A bad batch is never passed over for an older one that is whole.
  const [current, previous = null] = batches.toSorted(newestFirst);
  const first = current!.samples[0]!;
  const receipt = receiptOf(first);
  const state = comparability(current!, previous);
  const hasDomains =
    state === 'compared' && current!.citations.unknown === 0 && previous!.citations.unknown === 0;
  const missingFrom = (other: AnswerBatch, { domains }: AnswerBatch) =>
    domains.filter((domain) => !other.domains.includes(domain));
  return {
    prompt: first.prompt,
    engine: first.engine,
    locationCode: first.location_code,
    source: first.source,
    languageCode: receipt?.languageCode ?? null,
    forceWebSearch: receipt?.forceWebSearch ?? null,
    state,
    current: current!,
    previous,
    addedDomains: hasDomains ? missingFrom(previous!, current!) : null,
    removedDomains: hasDomains ? missingFrom(current!, previous!) : null,
  };
}

/** Unreadable times count as newer than any other. */
function timeOf({ observedAt }: AnswerBatch): number {
  const time = Date.parse(observedAt);
  return Number.isNaN(time) ? Number.POSITIVE_INFINITY : time;
}

function newestFirst(a: AnswerBatch, b: AnswerBatch): number {
  const [timeA, timeB] = [timeOf(a), timeOf(b)];
  return timeA === timeB ? 0 : timeB - timeA;
}

function comparability(current: AnswerBatch, previous: AnswerBatch | null): CitationComparison['state'] {
  if (current.state !== 'ready' || (previous && previous.state !== 'ready')) return 'incomplete';
  if (!previous) return 'baseline';
  if (timeOf(current) === timeOf(previous)) return 'same_time';
  return current.citations.assessed === 0 || previous.citations.assessed === 0 ? 'unassessed' : 'compared';
}

function inOrder(a: CitationComparison, b: CitationComparison): number {
  return (
    Number(b.state === 'compared') - Number(a.state === 'compared') ||
    Date.parse(b.current.observedAt) - Date.parse(a.current.observedAt) ||
    a.engine.localeCompare(b.engine) ||
    a.prompt.localeCompare(b.prompt) ||
    a.source.localeCompare(b.source) ||
    (a.locationCode ?? 0) - (b.locationCode ?? 0) ||
    (a.languageCode ?? '').localeCompare(b.languageCode ?? '') ||
    Number(a.forceWebSearch ?? false) - Number(b.forceWebSearch ?? false)
  );
}
