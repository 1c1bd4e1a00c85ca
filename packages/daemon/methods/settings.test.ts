import { expect, test } from 'vitest';
import { startWorld } from '#test/world/world.ts';

test('settings are kept, and only what is given changes', async () => {
  const world = await startWorld();
  const first = await world.call('settings.get');
  expect(first).toMatchObject({
    dataDir: world.dataDir,
    socketPath: world.service.socketPath,
    mcpPort: world.service.context.runtime.mcpPort,
    mcpAddress: world.service.context.mcp.address,
    localTz: expect.stringMatching(/./),
    theme: 'dark',
    spend: {
      dayUtc: '2026-12-07',
      dailySpentMicros: 0,
      runCapMicros: 500_000,
      dailyCapMicros: 1_000_000,
      defaultMonthlySiteCapMicros: 2_000_000,
    },
  });

  await world.call('settings.updateSpendCaps', { runCapMicros: 1_000, dailyCapMicros: 250_000 });
  await world.call('settings.updateSpendCaps', { runCapMicros: 2_000 });
  expect(await world.call('settings.setTheme', { theme: 'light' })).toMatchObject({
    theme: 'light',
    settings: { theme: 'light' },
  });
  await world.restart();
  expect(await world.call('settings.get')).toMatchObject({
    theme: 'light',
    spend: {
      runCapMicros: 2_000,
      dailyCapMicros: 250_000,
      dailyRemainingMicros: 250_000,
      defaultMonthlySiteCapMicros: 2_000_000,
    },
  });
});

test('a new site starts from the default monthly cap, unless it is given another or none', async () => {
  const { call } = await startWorld();
  await call('settings.updateSpendCaps', { defaultMonthlySiteCapMicros: 750_000 });
  const capOf = async (slug: string, given: { monthlyBudgetMicros?: number | null }) => {
    const { site } = await call('sites.create', {
      slug,
      name: slug,
      domain: `${slug}.example`,
      url: '',
      ...given,
    });
    return site.monthly_budget_micros;
  };
  expect(await capOf('usual', {})).toBe(750_000);
  expect(await capOf('free', { monthlyBudgetMicros: 0 })).toBe(0);
  expect(await capOf('uncapped', { monthlyBudgetMicros: null })).toBeNull();
});

test('a spend cap of 0, which allows no paid checks, can be set and read back', async () => {
  const { call } = await startWorld();
  await call('settings.updateSpendCaps', { dailyCapMicros: 0 });
  expect(await call('settings.get')).toMatchObject({ spend: { dailyCapMicros: 0, dailyRemainingMicros: 0 } });
});
