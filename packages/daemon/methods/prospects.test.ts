import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { startWorld } from '#test/world/world.ts';

type Audit = Omit<DaemonInput<'prospect.audit'>, 'url'>;

const HOST = 'coastal-roofing.example';
const home = `<title>Home</title><h1>Welcome</h1><p>${'We look after your place. '.repeat(10)}</p>`;

async function startPitching({ withLogin = true } = {}) {
  const world = await startWorld({ dueTasks: [] });
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  if (withLogin) await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  world.internet.host(HOST, ({ url }) =>
    url.endsWith('/robots.txt')
      ? new Response('User-agent: *\nAllow: /')
      : new Response(home, { headers: { 'content-type': 'text/html' } }),
  );
  const price = async (more: Audit = {}, url = HOST) => {
    const about = { trade: 'Roof restoration', locality: 'Joondalup, WA 6027' };
    const { result } = await world.call('prospect.audit', { url, ...about, ...more });
    return result!;
  };
  const confirm = async (previewId: string) => {
    const { job } = await world.call('paid.confirm', { previewId, async: true });
    return (await world.call('jobs.wait', { jobId: job.id, timeoutMs: 20_000 })).job;
  };
  const list = async () => (await world.call('prospect.list')).prospects;
  return { world, provider, price, confirm, list };
}

test('a free look asks the paid provider nothing and gives a page to send', async () => {
  const { world, provider, price, confirm, list } = await startPitching({ withLogin: false });
  await world.secrets.save('pagespeed-insights', world.google.pageSpeed.apiKey);
  world.google.pageSpeed.pages.set(`https://${HOST}/`, { lcpMs: 6_180 });
  const priced = await price();
  expect(priced).toMatchObject({ paidChecks: 'not_set_up', estimatedMicros: 0, preview: { siteUid: null } });
  expect(await list()).toEqual([]);

  const job = await confirm(priced.preview!.previewId);
  expect(job).toMatchObject({
    state: 'succeeded',
    result: { actualMicros: 0, summary: { title: 'Home', h1: 'Welcome' } },
  });
  expect(provider.asked).toEqual([]);
  const [prospect] = await list();
  expect(prospect).toMatchObject({
    site: { client_group: 'prospect', domain: HOST },
    httpStatus: 200,
    psiMobileLcpMs: 6_180,
    mapsTop3Count: null,
    aioCitedCount: null,
  });
  const page = readFileSync(prospect!.latestPitchPath!, 'utf8');
  expect(page).toContain('6.2<span> seconds</span>');
  expect(page).toContain('It says neither <b>roof restoration</b> nor <b>Joondalup</b>.');
  expect(page).not.toContain('On Google Maps');
});
