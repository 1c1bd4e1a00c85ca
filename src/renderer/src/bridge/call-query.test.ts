import { setTimeout } from 'node:timers/promises';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AppError } from '#shared/errors/app-error.ts';
import { serviceAway, standInBridge } from '#test/support/stand-in-bridge.ts';
import type { CallQuery } from './call-query.ts';
import { reportOnline, reportUnavailable } from './connection.ts';
import { RESPONSE_CACHE_LIMIT, recall, remember } from './response-cache.ts';
import { sharedQuery } from './shared-query.ts';

// An absence that one test reports would otherwise make the next test's queries start out stale.
beforeEach(reportOnline);

const queryOf = (input: string) => sharedQuery('settings.get', JSON.stringify({ input }));

/** The query of a request that no other test makes, with one more listener. */
function openQuery(input: string) {
  const query = queryOf(input);
  // The listener does nothing, but subscribing is what starts the read.
  onTestFinished(query.subscribe(() => {}));
  return query;
}

/**
 * Gives the state as soon as nothing is loading. A query with nothing to show stays loading while
 * the service is away, so this would wait out its 60 seconds.
 */
const settled = (query: CallQuery<'settings.get'>) =>
  vi.waitUntil(() => !query.getState().loading && query.getState(), 60_000);

function throwing(error: Error) {
  return () => {
    throw error;
  };
}

// First, since the window hears the events of the bridge that it finds first.
test('what several show is read once, and again for a newcomer only after a change', async () => {
  const { asked, send } = standInBridge(() => 'there');
  const query = openQuery('shared');
  expect(openQuery('shared')).toBe(query);
  await settled(query);
  openQuery('shared');
  expect(asked).toHaveLength(1);

  // The event starts no read by itself, because only `useCall` turns it into a refresh. It marks
  // the answer as outdated, whatever the domain, so the next newcomer reads again.
  const change = () =>
    send({ name: 'daemon.event', payload: { type: 'invalidate', domain: 'spend', ts: '' } });
  change();
  expect(asked).toHaveLength(1);
  openQuery('shared');
  expect(asked).toHaveLength(2);
  // A change during a read may have come too late for its answer.
  change();
  openQuery('shared');
  expect(asked).toHaveLength(2);
  await expect.poll(() => asked).toHaveLength(3);
});

test('the last good answer stays while the service is away, and is read again once it is back', async () => {
  let answer: () => unknown = () => 'first';
  const { asked } = standInBridge(() => answer());
  const query = queryOf('away');
  const close = query.subscribe(() => {});
  expect(await settled(query)).toMatchObject({ data: 'first', stale: false });

  reportUnavailable('offline');
  expect(query.getState()).toMatchObject({ data: 'first', stale: true });
  answer = throwing(serviceAway);
  query.reload();
  expect(await settled(query)).toEqual({
    data: 'first',
    readAt: expect.any(Date),
    loading: false,
    stale: true,
  });
  close();
  // The query leaves the shared map in a microtask after its last listener has gone. Without this
  // turn `openQuery` would find the old one, not a new one filled from the response cache.
  await Promise.resolve();
  const opened = openQuery('away');
  expect(opened).not.toBe(query);
  expect(opened.getState()).toMatchObject({ data: 'first', loading: true, stale: true });
  await settled(opened);

  answer = () => 'second';
  asked.length = 0;
  reportOnline();
  // Coming back starts the read at once, so `loading` is already true here and `settled` can't
  // return the old answer.
  expect(await settled(opened)).toMatchObject({ data: 'second', stale: false });
  expect(asked).toHaveLength(1);
});

test('with nothing to show, a query waits for the service', async () => {
  let answer: () => unknown = throwing(serviceAway);
  standInBridge(() => answer());
  const query = openQuery('nothing');
  await expect.poll(() => query.getState()).toEqual({ loading: true, stale: true });
  answer = () => 'there';
  reportOnline();
  expect(await settled(query)).toMatchObject({ data: 'there', stale: false });
});

test('a failure stands beside the earlier answer, until the next good one', async () => {
  let answer: () => unknown = () => 'good';
  const { asked } = standInBridge(() => answer());
  const query = openQuery('failure');
  await settled(query);
  answer = throwing(new AppError('internal', 'The store is locked.'));
  query.reload();
  expect(await settled(query)).toMatchObject({ data: 'good', error: { message: 'The store is locked.' } });
  asked.length = 0;
  query.show('told' as never);
  expect(query.getState()).toEqual({ data: 'told', readAt: expect.any(Date), loading: false, stale: false });
  // The service tells of the change by itself: asking here too would make it two.
  expect(asked).toEqual([]);
});

test('what was told during a read is not replaced by its answer, which may be from before', async () => {
  // Each read hangs until the test calls its entry here, so the test decides when an answer
  // arrives.
  const answers: ((data: string) => void)[] = [];
  standInBridge(() => new Promise((resolve) => answers.push(resolve)));
  const query = openQuery('told');
  query.show('new' as never);
  answers[0]!('old');
  await expect.poll(() => answers).toHaveLength(2);
  expect(query.getState()).toMatchObject({ data: 'new', loading: true });
  answers[1]!('newest');
  expect(await settled(query)).toMatchObject({ data: 'newest' });
});

test('refreshes during a read make one more, and a late answer does not replace a newer one', async () => {
  const answers: ((data: string) => void)[] = [];
  standInBridge(() => new Promise((resolve) => answers.push(resolve)));
  const query = openQuery('order');
  // The call at 0 ms sets a timer of 50 ms, and the one at 40 ms joins it. It fires during the
  // read and queues another. The call at 80 ms sets a second timer, which the queued read clears
  // when it begins at about 120 ms.
  for (const _ of [1, 2, 3]) {
    query.refresh();
    await setTimeout(40);
  }
  answers[0]!('first');
  await expect.poll(() => answers).toHaveLength(2);
  expect(query.getState()).toMatchObject({ data: 'first', loading: true });

  query.reload();
  answers[2]!('third');
  await settled(query);
  answers[1]!('second');
  // A late answer is still stored in the response cache, though the query doesn't show it. Finding
  // it there proves that it has arrived before the state is checked.
  await expect.poll(() => recall('settings.get|{"input":"order"}')?.data).toBe('second');
  expect(query.getState()).toMatchObject({ data: 'third', loading: false });
  expect(answers).toHaveLength(3);
});

test('the answers stored longest ago are forgotten first', () => {
  for (let i = 0; i < RESPONSE_CACHE_LIMIT; i++) remember(`key ${i}`, i);
  // Storing `key 0` again moves it to the end, so the entry over the limit pushes out `key 1`.
  remember('key 0', 'again');
  remember('one more', 1);
  expect(['key 0', 'key 1', 'key 2'].map((key) => recall(key)?.data)).toEqual(['again', undefined, 2]);
});
