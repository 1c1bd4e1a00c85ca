/*
 * Turns the payload of a paid run into short lines that a person can check before confirming. The
 * kind selects a formatter, which sees only the fields of its own payload, and small helpers
 * shared by the formatters shorten lists, quote text and write coordinates. It is plain text in
 * and out, with no requests. The confirm panel uses each line as its React key, so the lines of
 * one result should differ.
 */
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { plural } from '../format/figures.ts';

/**
 * Picks the one member of the union with that kind, which lets each formatter destructure fields
 * the others lack.
 */
type PayloadOf<Kind extends PaidRunPayload['kind']> = Extract<PaidRunPayload, { kind: Kind }>;

/** What a paid run sends, in plain lines. */
export function describePaidPayload(payload: PaidRunPayload): string[] {
  // There is no default on purpose of type checking: with strict null checks, a new kind without a
  // case leaves a path that returns nothing, and the compiler objects.
  switch (payload.kind) {
    case 'serp':
      return searches(payload);
    case 'maps_grid':
      return mapsGrid(payload);
    case 'keywords': {
      const { keywords, locationCode, languageCode } = payload;
      return [
        `Keyword volumes for ${plural(keywords.length, 'keyword')}`,
        `Keywords: ${list(keywords.map(quoted))}`,
        `Location ${locationCode} · language ${languageCode}`,
      ];
    }
    case 'backlinks':
      return [`Backlink summary for ${payload.target}`];
    case 'llm_visibility':
      return assistants(payload);
    case 'prospect_audit':
      return teardown(payload);
  }
}

/** The first of them, and how many more there are. */
export function list(items: readonly string[], max = 12): string {
  // Zero or negative when everything fits, and then nothing is added. 15 items with the usual 12
  // give "and 3 more"; an empty list gives an empty string, which callers may replace.
  const rest = items.length - max;
  return items.slice(0, max).join(' · ') + (rest > 0 ? ` · and ${rest} more` : '');
}

function searches({ queries, loadAio, mode, languageCode, targetDomain }: PayloadOf<'serp'>): string[] {
  // The code appears only when there is no name, so each query still says where it is asked.
  const asked = queries.map(
    ({ keyword, locationName, locationCode }) =>
      quoted(keyword) + (locationName ? ` in ${locationName}` : ` (location ${locationCode})`),
  );
  return [
    `Google results${loadAio ? ' with AI Overviews' : ''} for ${plural(queries.length, 'query', 'queries')} (${mode})`,
    `Queries: ${list(asked)}`,
    `Language: ${languageCode}${targetDomain ? ` · matching ${targetDomain}` : ''}`,
  ];
}

function mapsGrid(payload: PayloadOf<'maps_grid'>): string[] {
  const { gridSize: size, mode, keyword, centerLat, centerLng, radiusKm } = payload;
  const { targetCid, targetPlaceId, targetDomain, isSabHiddenAddress } = payload;
  // Unset targets are dropped before joining, so no stray separators appear. If none remain, the
  // joined text is empty and `||` puts "no listing set" in its place.
  const targets = [targetCid && `CID ${targetCid}`, targetPlaceId && `place ${targetPlaceId}`, targetDomain];
  const matching = targets.filter(Boolean).join(' · ') || 'no listing set';
  return [
    `Maps ${size}×${size} grid (${size * size} points, ${mode}) for ${quoted(keyword)}`,
    `Centre ${point(centerLat, centerLng)} · radius ${radiusKm} km`,
    `Matching: ${matching}${isSabHiddenAddress ? ' · service-area business' : ''}`,
  ];
}

function assistants(payload: PayloadOf<'llm_visibility'>): string[] {
  const { prompts, samples, engines, isCostProofRun, locationCode, languageCode, forceWebSearch } = payload;
  // Samples are counted per prompt: 9 prompts and 1 sample on two engines read "9 prompts × 1
  // sample on chatgpt and gemini". The total is not multiplied out.
  const answers = `${plural(samples, 'sample')} on ${engines.join(' and ')}`;
  return [
    `${plural(prompts.length, 'prompt')} × ${answers}${isCostProofRun ? ' (cost proof)' : ''}`,
    `Prompts: ${list(prompts.map(quoted), 8)}`,
    `Location ${locationCode} · language ${languageCode}${forceWebSearch ? ' · web search on' : ''}`,
  ];
}

function teardown(payload: PayloadOf<'prospect_audit'>): string[] {
  const { url, mode, queries, gridSize: size, centerLat, centerLng, radiusKm } = payload;
  // Tested against null because 0 is a valid latitude and longitude. Both are needed, and keeping
  // the test in a const still lets TypeScript narrow the two for `point` below.
  const hasCentre = centerLat !== null && centerLng !== null;
  const radius = radiusKm === null ? '' : ` · radius ${radiusKm} km`;
  // The radius is mentioned only along with a grid; without a centre it is left out even if set.
  return [
    `Teardown of ${url} (${mode})`,
    `Search queries: ${list(queries.map(quoted)) || 'none'}`,
    hasCentre
      ? `Maps ${size}×${size} grid at ${point(centerLat, centerLng)}${radius}`
      : 'No Maps grid (no centre point)',
  ];
}

function quoted(text: string): string {
  return `"${text}"`;
}

/**
 * Fixed at five decimals, about a metre on the ground, so -31.95 reads "-31.95000".
 */
function point(latitude: number, longitude: number): string {
  return `${latitude.toFixed(5)}, ${longitude.toFixed(5)}`;
}
