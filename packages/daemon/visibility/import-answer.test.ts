/*
 * Sends answers through visibility.importManual in a test world and follows them into
 * evidence.read, visibility.list and citationHistory. The imports share one site and one question,
 * so later checks rest on what was stored before them: the second answer takes the place of the
 * first in the summaries, and the last count shows that refused input stores nothing.
 */
import { expect, test } from 'vitest';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { citationHistory } from '#shared/visibility/citation-history.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test('answers copied by hand are kept whole, judged, and compared with each other', async () => {
  const { call, clock, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace, { name: 'Tidewell', domain: 'tidewell.example' });
  // These titles are where the rival's name comes from. The first answer says just "Rival", which
  // is enough for "Rival Pty Ltd", while "Else" occurs in no answer and stays out.
  insertRankObservations(service.context.stores.workspace, [
    {
      ...{ siteUid, observedDate: '2026-12-01', kind: 'maps_pin', queryText: 'plumber' },
      top3Competitors: [{ title: 'Rival Pty Ltd' }, { title: 'Else' }],
    },
  ]);
  const ask = { siteUid, engine: 'claude', prompt: ' Who? ' } as const;
  const read = () => call('visibility.list', { siteUid });

  // The blank citation is dropped and the comma inside the other one doesn't split it. An address
  // is given and it isn't the site's, so cited is 0 and not null.
  const first = await call('visibility.importManual', {
    ...{ ...ask, answerText: 'Ask Rival.', citations: ['https://rival.example/a,b', ' '] },
  });
  expect(first).toMatchObject({
    sample: { prompt: 'Who?', mentioned: 0, cited: 0, location_code: 2036, source: 'manual' },
    summary: {
      confidenceLabel: '0/1 runs',
      citations: ['https://rival.example/a,b'],
      matchedEntities: [],
      topCompetitors: [{ entity: 'Rival Pty Ltd', count: 1 }],
    },
  });
  // Time moves on so that the second answer is the later one, as summaries tell of the latest
  // batch alone.
  await clock.advance(60_000);
  const second = await call('visibility.importManual', {
    ...{ ...ask, answerText: 'Ask Tidewell – é.', citations: ['www.tidewell.example/a'] },
  });
  expect(second.summary).toMatchObject({ confidenceLabel: '1/1 runs', matchedEntities: ['Tidewell'] });
  const sha256 = second.sample.answer_blob_sha256!;
  expect(await call('evidence.read', { sha256 })).toMatchObject({ untrustedText: 'Ask Tidewell – é.' });
  const { samples, summaries } = await read();
  // Both answers have a batch of their own: the summary keeps the later one, while the history
  // needs both samples to compare them.
  expect(summaries).toEqual([second.summary]);
  expect(citationHistory(siteUid, samples)).toMatchObject([
    { state: 'compared', addedDomains: ['tidewell.example'], removedDomains: ['rival.example'] },
  ]);

  // Without any address it isn't known whether the answer cites the site.
  const bare = await call('visibility.importManual', {
    ...ask,
    engine: 'perplexity',
    answerText: 'Tidewell',
  });
  expect(bare).toMatchObject({ sample: { mentioned: 1, cited: null }, summary: { citationRate: null } });

  // Each case spoils one field of a request that would pass. 301 characters and 41 addresses are
  // one beyond their limits, and "soon" can't be read as a time.
  for (const wrong of [
    { answerText: ' ' },
    { prompt: 'a'.repeat(301) },
    { citations: Array.from({ length: 41 }, (_, index) => `a.example/${index}`) },
    { observedAt: '2999-01-01T00:00:00Z' },
    { observedAt: 'soon' },
  ]) {
    const refused = call('visibility.importManual', { ...ask, answerText: 'a', ...wrong });
    await expect(refused).rejects.toMatchObject({ code: 'invalid_input' });
  }
  // The three accepted imports, and nothing from the five refused ones.
  expect((await read()).samples).toHaveLength(3);
});
