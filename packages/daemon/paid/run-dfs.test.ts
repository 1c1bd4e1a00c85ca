import { expect, test } from 'vitest';
import { StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { startWorld } from '#test/world/world.ts';

test('without a login, collecting is refused at once and leaves no failed job behind', async () => {
  const world = await startWorld({ dueTasks: [] });
  const collect = () => world.call('runs.dfs', { action: 'collect_pending', async: true });
  await expect(collect()).rejects.toMatchObject({
    code: 'unauthorized',
    next: expect.stringContaining('Save the API login'),
  });
  expect(await world.call('jobs.list')).toMatchObject({ jobs: [] });

  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  const { job } = await collect();
  expect(await world.call('jobs.wait', { jobId: job!.id })).toMatchObject({ job: { state: 'succeeded' } });
});
