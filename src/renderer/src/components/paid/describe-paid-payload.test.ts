/*
 * Pins the exact lines shown before a paid run, payload by payload. The rows lean on fallbacks and
 * limits: missing names, unset targets, a list that is cut short and a centre that is absent or
 * zero.
 */
import { expect, test } from 'vitest';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { describePaidPayload } from './describe-paid-payload.ts';

/**
 * numbered(9) gives "q1" to "q9", one more than the eight prompts that are listed, so the row ends
 * in "and 1 more".
 */
const numbered = (length: number) => Array.from({ length }, (_, index) => `q${index + 1}`);
/**
 * Leaves out `locationName`, which each row adds: "Perth" is shown by name, null falls back to the
 * location code.
 */
const query = { keyword: 'gas fitter', locationCode: 1000286, label: null, targetId: null };
/**
 * Everything that may be null is null here, so the row using it as it stands gets the fallback
 * wordings; the last row overrides only the centre and the queries.
 */
const teardown: PaidRunPayload = {
  kind: 'prospect_audit',
  url: 'https://a.example/',
  domain: 'a.example',
  mode: 'live',
  queries: [],
  gridSize: 5,
  centerLat: null,
  centerLng: null,
  radiusKm: null,
  businessName: null,
  trade: null,
  locality: null,
  locationCode: null,
};

// The last row puts the centre at 0, 0, a real place on the map. It would fail if the centre were
// tested for truthiness instead of null.
test.each<[PaidRunPayload, string[]]>([
  [
    {
      kind: 'serp',
      mode: 'queued',
      languageCode: 'en',
      loadAio: true,
      targetDomain: 'a.example',
      queries: [
        { ...query, locationName: 'Perth' },
        { ...query, locationName: null },
      ],
    },
    [
      'Google results with AI Overviews for 2 queries (queued)',
      'Queries: "gas fitter" in Perth · "gas fitter" (location 1000286)',
      'Language: en · matching a.example',
    ],
  ],
  [
    {
      kind: 'maps_grid',
      mode: 'live',
      keyword: 'dentist',
      languageCode: 'en',
      centerLat: -31.95,
      centerLng: 115.8605,
      gridSize: 7,
      radiusKm: 4,
      locationId: null,
      targetCid: null,
      targetPlaceId: null,
      targetDomain: null,
      isSabHiddenAddress: true,
    },
    [
      'Maps 7×7 grid (49 points, live) for "dentist"',
      'Centre -31.95000, 115.86050 · radius 4 km',
      'Matching: no listing set · service-area business',
    ],
  ],
  [
    {
      kind: 'llm_visibility',
      prompts: numbered(9),
      engines: ['chatgpt', 'gemini'],
      samples: 1,
      locationCode: 2036,
      languageCode: 'en',
      forceWebSearch: true,
      isCostProofRun: true,
      submitOnly: false,
    },
    [
      '9 prompts × 1 sample on chatgpt and gemini (cost proof)',
      'Prompts: "q1" · "q2" · "q3" · "q4" · "q5" · "q6" · "q7" · "q8" · and 1 more',
      'Location 2036 · language en · web search on',
    ],
  ],
  [
    teardown,
    ['Teardown of https://a.example/ (live)', 'Search queries: none', 'No Maps grid (no centre point)'],
  ],
  [
    { ...teardown, centerLat: 0, centerLng: 0, queries: numbered(1) },
    ['Teardown of https://a.example/ (live)', 'Search queries: "q1"', 'Maps 5×5 grid at 0.00000, 0.00000'],
  ],
])('%j is told in plain lines', (payload, lines) => {
  // Compares the whole array, so an extra line or a changed order fails as well.
  expect(describePaidPayload(payload)).toEqual(lines);
});
