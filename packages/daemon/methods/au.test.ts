import { expect, test } from 'vitest';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { AgentCaller } from '../caller.ts';

const GUID = '6f1c9b52-0d3e-4a7b-9c1d-2e8f4a5b6c7d';
const NUMBER = '51 824 753 556';
const FOUND = {
  Abn: '51824753556',
  AbnStatus: 'Active',
  AddressPostcode: '2600',
  AddressState: 'ACT',
  EntityName: 'HARBOUR (PLUMBING) PTY LTD',
  Gst: '2000-07-01',
  Message: '',
};
const UNKNOWN = { AbnStatus: '', EntityName: '', Gst: null, AddressPostcode: '', AddressState: '' };

/** A service whose register answers what `register.answer` holds. */
async function withRegister() {
  const world = await startWorld();
  const siteUid = siteIn(world.service.context.stores.workspace);
  const register = { answer: FOUND as object, status: 200 };
  world.internet.host('abr.business.gov.au', () => {
    const { answer, status } = register;
    return new Response(`callback(${JSON.stringify(answer)})`, { status });
  });
  const sources = async () =>
    (await world.call('facts.list', { siteUid })).facts.map((fact) => [fact.fact_key, fact.source_kind]);
  return { ...world, siteUid, register, sources };
}

test('a number is looked up only with a key of the owner, and kept only when it is in use', async () => {
  const { call, siteUid, register, sources, internet, logged } = await withRegister();
  const lookUp = (abn = NUMBER) => call('au.lookupAbn', { abn, siteUid, saveFact: true });

  expect(await lookUp()).toMatchObject({ checksumValid: true, abrQueried: false, note: expect.any(String) });
  await call('au.saveAbrGuid', { guid: GUID });
  expect(await lookUp('51 824 753 557')).toMatchObject({ checksumValid: false, abrQueried: false });
  expect(internet.asked).toHaveLength(0);

  register.answer = { ...FOUND, AbnStatus: 'Cancelled', Gst: null };
  const cancelled = { abnStatus: 'Cancelled', gstRegistered: false, savedFact: null };
  expect(await lookUp()).toMatchObject({ ...cancelled, note: expect.stringContaining('cancelled') });
  register.answer = { ...UNKNOWN, Message: 'Search text is not a valid ABN or ACN' };
  expect(await lookUp()).toMatchObject({ abrQueried: true, entityName: null, note: expect.any(String) });
  register.answer = { ...UNKNOWN, Message: 'The GUID entered is not recognised as a Registered Party' };
  await expect(lookUp()).rejects.toMatchObject({ code: 'unauthorized', next: expect.any(String) });
  register.status = 500;
  const busy = await lookUp().catch((error: unknown) => error);
  expect(busy).toMatchObject({ code: 'provider_unavailable' });
  expect(await sources()).toEqual([]);

  Object.assign(register, { answer: FOUND, status: 200 });
  expect(await lookUp()).toMatchObject({
    entityName: FOUND.EntityName,
    gstRegistered: true,
    state: 'ACT',
    savedFact: { value_json: JSON.stringify(NUMBER), source_ref: expect.stringContaining(FOUND.EntityName) },
  });
  expect(await sources()).toEqual([['business_reg', 'abr_lookup']]);

  register.answer = { ...FOUND, AbnStatus: 'Cancelled' };
  expect(await lookUp()).toMatchObject({ ...cancelled, gstRegistered: true });
  const [ended] = (await call('facts.list', { siteUid })).facts;
  expect(Date.parse(ended!.expires_at!)).toBeLessThanOrEqual(Date.now());
  expect(JSON.stringify([busy, logged, await call('activity.list')])).not.toContain(GUID);
});

test('a look-up by an agent vouches for the number that the owner chose, never for another', async () => {
  const { call, siteUid, sources, internet, service } = await withRegister();
  await call('au.saveAbrGuid', { guid: GUID });
  const agent: AgentCaller = { role: 'profile', profileId: 'p1', name: 'Codex', grants: ['read', 'write'] };
  const save = (idempotencyKey: string) => {
    const record = { mode: 'fact', siteUid, value: NUMBER, lookupAbr: true, idempotencyKey };
    return service.dispatcher.dispatch('facts.save', record, agent);
  };
  const first = await save('k1');
  expect(first).toMatchObject({
    ...{ fact: { source_kind: 'site_facts_file' }, abrLookup: { abrQueried: true } },
  });
  expect(await save('k1')).toEqual(first);
  expect(internet.asked).toHaveLength(1);

  const own = { siteUid, factKey: 'business_reg', sourceKind: 'owner_confirmed' } as const;
  const typed = NUMBER.replaceAll(' ', '');
  await call('facts.upsert', { ...own, value: typed, sourceKind: 'site_facts_file' });
  expect(await save('again')).toMatchObject({ fact: { value_json: JSON.stringify(typed) } });

  await call('facts.upsert', { ...own, value: typed });
  expect(await save('k2')).toMatchObject({ fact: { source_kind: 'abr_lookup' } });
  await call('facts.upsert', { ...own, value: '1' });
  await expect(save('k3')).rejects.toMatchObject({ details: { reason: 'more_trusted_fact' } });
  expect(await sources()).toEqual([['business_reg', 'owner_confirmed']]);
});
