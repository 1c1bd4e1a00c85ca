/*
 * Kills a paying service process at a chosen moment and checks that a second service, started on
 * the same data folder, neither pays twice nor loses a result. The provider and its internet live
 * in the test process, so what was charged outlasts the kill. The second run first confirms the
 * old preview again, then collects what is pending, then buys whatever is still missing. The
 * provider's own book is the measure at each step.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, onTestFinished, test } from 'vitest';
import { listSpendEstimates } from '#engine/storage/spend/spend-estimates.ts';
import { todaySpendMicros } from '#engine/storage/spend/spend-sums.ts';
import { listRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { memorySecrets } from '#test/support/memory-secrets.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { type Moment, StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { Internet } from '#test/world/internet/internet.ts';
import { startWorld } from '#test/world/world.ts';

const SCRIPT = join(import.meta.dirname, '../../../test/support/pay-until-killed.ts');

interface Told {
  previewId: string;
  siteUid: string;
}

/** Runs a service that buys three searches, and kills it at a moment. Answers what it had priced. */
async function killAt(
  moment: Moment | 'confirmed' | 'collected',
  {
    dataDir,
    provider,
    internet,
    login,
  }: Record<'dataDir' | 'login', string> & {
    provider: StandInDataForSeo;
    internet: Internet;
  },
): Promise<Told> {
  const route = await internet.findRoute(new URL('https://api.dataforseo.com/'));
  const service = spawn(process.execPath, [SCRIPT, dataDir, login, JSON.stringify(route)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Listened for before anything can kill the process, since an exit that came earlier would never
  // be noticed and the awaits below would hang.
  const ended = once(service, 'exit');
  // Settles only once the process is gone, so whoever awaits it goes on with nobody left to hear
  // the answer.
  provider.at = async (reached) => {
    if (reached !== moment) return;
    service.kill('SIGKILL');
    await ended;
  };
  let told: Told | undefined;
  for await (const line of createInterface(service.stdout)) {
    if (line.startsWith('{')) told = JSON.parse(line);
    // Moments that the script prints itself are caught here, the provider's own above. The loop
    // ends when the output closes.
    if (line === moment) service.kill('SIGKILL');
  }
  await ended;
  provider.at = () => {};
  return told!;
}

test.each(['confirmed', 'received', 'booked', 'answered', 'asked for a result', 'collected'] as const)(
  'killed when "%s", a run is paid once and its results are all there in the end',
  async (moment) => {
    const internet = new Internet();
    onTestFinished(() => internet.stop());
    const provider = new StandInDataForSeo(internet);
    const [name, password] = provider.login.split(':');
    const login = JSON.stringify({ login: name, password });
    const dataDir = temporaryFolder();
    const { previewId, siteUid } = await killAt(moment, { dataDir, provider, internet, login });

    // With no due tasks nothing is collected in the background, only where the test asks for it.
    const { call, clock, service } = await startWorld({
      dataDir,
      dueTasks: [],
      secrets: memorySecrets(new Map([['dataforseo', login]])),
      http: { findRoute: internet.findRoute, firstPauseMs: 1 },
    });
    const { dfs, workspace } = service.context.stores;
    const confirmed = await call('paid.confirm', { previewId });
    expect(confirmed).toMatchObject({ deduplicated: true, job: { terminal: true } });
    // One minute more than the 15 that a cut-off request is given to arrive; before that, one
    // missing from the provider's list stays unsettled.
    await clock.advance(16 * MINUTE_MS);
    await call('runs.dfs', { action: 'collect_pending' });
    expect(listSpendEstimates(dfs)).toEqual([]);
    expect(todaySpendMicros(dfs)).toBe(provider.chargedMicros);

    // Whatever was never sent can be bought now, and only that.
    const { result } = await call('runs.dfs', { siteUid, action: 'serp', queries: ['a', 'b', 'c'] });
    // If nothing was charged before the kill this is 1,800, and if all three were, 0.
    expect(result!.estimatedMicros).toBe(1_800 - provider.chargedMicros);
    await call('paid.confirm', { previewId: result!.preview!.previewId });
    await call('runs.dfs', { action: 'collect_pending' });
    expect(provider.book.map(({ posted }) => posted.keyword).sort()).toEqual(['a', 'b', 'c']);
    expect(todaySpendMicros(dfs)).toBe(1_800);
    expect(
      listRankObservations(workspace, siteUid)
        .map((rank) => rank.query_text)
        .sort(),
    ).toEqual(['a', 'b', 'c']);
  },
);
