import { expect, test } from 'vitest';
import type { VisibilitySample } from '../daemon-registry/outputs/visibility.ts';
import { citationHistory, hostname } from './citation-history.ts';

type Edit = Partial<VisibilitySample>;

const SITE = 'site';
const DAYS: Record<string, string> = { a: '2026-11-12', b: '2026-12-08', c: '2026-12-15' };

/** Three answers of one batch to one question. */
function answers(batchId: string, cited: (number | null)[] = [1, 0, 1], edit: Edit = {}): VisibilitySample[] {
  return cited.map((flag, index) => ({
    ...{ id: `${batchId}${index}`, site_uid: SITE, batch_id: batchId, sample_index: index + 1 },
    ...{ engine: 'chatgpt', source: 'dfs_llm_scraper', prompt: 'Who is good?', location_code: 2036 },
    batch_evidence: { ...receipt, expected: cited.length, total: cited.length },
    ...{ mentioned: 1, cited: flag, matched_entities: [], competitors: [] },
    citations: [`https://www.${batchId}.example/page?q=1`, 'both.example/x'],
    ...{ answer_blob_sha256: null, task_id: null, observed_at: `${DAYS[batchId]}T00:00:0${index}Z` },
    ...edit,
  }));
}

const receipt = { expected: 3, total: 3, cacheHits: 0, languageCode: 'en', forceWebSearch: true };
const manual: Edit = { source: 'manual', engine: 'claude' };

test.each<[string, VisibilitySample[], state: string, latest: string, added: string[] | null]>([
  ['two whole batches', [...answers('b'), ...answers('a')], 'compared', 'ready', ['b.example']],
  ['one whole batch', answers('a'), 'baseline', 'ready', null],
  [
    'the newest of three is short of an answer',
    [...answers('c').slice(0, 2), ...answers('b'), ...answers('a')],
    'incomplete',
    'partial',
    null,
  ],
  [
    'an answer elsewhere in the batch is missing',
    answers('b', [1], { batch_evidence: { ...receipt, expected: 1, total: 2 } }),
    'incomplete',
    'partial',
    null,
  ],
  [
    'a gap in the numbers',
    answers('a').map((each) => (each.sample_index === 3 ? { ...each, sample_index: 4 } : each)),
    'incomplete',
    'partial',
    null,
  ],
  [
    'an answer that had been bought before, in a short batch',
    answers('b', [1, 1], { batch_evidence: { ...receipt, cacheHits: 1 } }),
    'incomplete',
    'cached',
    null,
  ],
  ['nobody knows how it was asked', answers('b').map(withoutReceipt), 'incomplete', 'unverified', null],
  ['copied by hand', answers('b', [1], manual).map(withoutReceipt), 'baseline', 'ready', null],
  ['from nowhere', answers('b', [1], { ...manual, location_code: null }), 'incomplete', 'unverified', null],
  [
    'at the same moment',
    ['a', 'b'].flatMap((id) => answers(id, [1], { observed_at: '2026-12-08T00:00:00Z' })),
    'same_time',
    'ready',
    null,
  ],
  ['links that nobody assessed', [...answers('b', [null]), ...answers('a')], 'unassessed', 'ready', null],
  ['one unknown link', [...answers('b', [1, null, 1]), ...answers('a')], 'compared', 'ready', null],
  [
    'another wording of the same question',
    [...answers('b', [1], { prompt: ' who  is GOOD? ' }), ...answers('a', [1])],
    'compared',
    'ready',
    ['b.example'],
  ],
])('%s', (_what, samples, state, latest, added) => {
  const foreign = samples.map((sample) => ({ ...sample, site_uid: 'other' }));
  const rows = citationHistory(SITE, [...foreign, ...samples]);
  expect(rows).toMatchObject([{ state, current: { state: latest }, addedDomains: added }]);
});

function withoutReceipt({ batch_evidence: _receipt, ...sample }: VisibilitySample): VisibilitySample {
  return sample;
}

test('other settings are another question, and what can be compared comes first', () => {
  const german = { batch_evidence: { ...receipt, languageCode: 'de' } };
  const rows = citationHistory(SITE, [...answers('c', [0, 0, 1], german), ...answers('b'), ...answers('a')]);
  expect(rows.map(({ languageCode, state }) => [languageCode, state])).toEqual([
    ['en', 'compared'],
    ['de', 'baseline'],
  ]);
  expect(rows[0]).toMatchObject({
    current: { observedAt: '2026-12-08T00:00:02Z', citations: { count: 2, assessed: 3, unknown: 0 } },
    removedDomains: ['a.example'],
  });
});

test('an answer without mentions and sources that nobody assessed says nothing of links', () => {
  const guess = { mentioned: null, citations: [] };
  const linked = (edit: Edit) => citationHistory(SITE, answers('a', [0], edit))[0]!.current.citations;
  expect(linked(guess)).toEqual({ count: null, assessed: 0, unknown: 1 });
  expect(linked({ ...guess, citations: ['x.example'] })).toEqual({ count: 0, assessed: 1, unknown: 0 });
});

test.each([
  ['https://www.Own.Example/a?b#c', 'own.example'],
  ['WWW.own.example./a', 'own.example'],
  ['//own.example', 'own.example'],
  ['mailto:a@own.example', null],
  ['ftp://own.example', null],
  ['machine:8080', null],
  ['https://user:secret@own.example/', null],
  ['https://own example/', null],
])('the host of %s is %s', (address, host) => {
  expect(hostname(address)).toBe(host);
});
