/*
 * Tests how facts, job proofs and decisions are saved, synced with site-facts.json and deleted,
 * with a whole service and a real folder. Two callers take turns: call speaks as the owner and
 * asAgent as an agent. The thread through most tests is who may replace whose word: the owner may
 * replace anything, an agent only what agents recorded, and the file counts as the owner's word
 * except for lines known to be an agent's. Where a method would refuse or relabel a record, the
 * test writes it straight to the workspace store.
 */
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import { updateWorkOrderVerification } from '#engine/storage/workspace/work-order-progress.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { AgentCaller } from '../caller.ts';

/**
 * Has the write grant, so the refusals below come from the rules about records and not from a
 * missing permission.
 */
const agent: AgentCaller = { role: 'profile', profileId: 'p1', name: 'Codex', grants: ['read', 'write'] };

/** A service with a site that has a code folder, asked by the owner and by an agent. */
async function siteWithCode() {
  const world = await startWorld();
  const { dispatcher, context } = world.service;
  const { workspace } = context.stores;
  const repository = temporaryFolder();
  const siteUid = siteIn(workspace, { name: 'Sparky', repo_path: repository });
  // Goes to the dispatcher directly because the caller has to be named there. The cast ties the
  // answer's type to the method asked.
  const asAgent = <Method extends DaemonMethod>(method: Method, input: DaemonInput<Method>) =>
    dispatcher.dispatch(method, input, agent) as Promise<DaemonOutput<Method>>;
  const factsFile = join(repository, 'site-facts.json');
  return {
    ...world,
    workspace,
    siteUid,
    repository,
    asAgent,
    factsFile,
    writeFacts: (facts: object) => writeFileSync(factsFile, JSON.stringify(facts)),
    readFacts: () => JSON.parse(readFileSync(factsFile, 'utf8')),
    facts: async () => {
      const { facts } = await world.call('facts.list', { siteUid });
      // Turns the list into factKey: [value, source], with the value parsed, so a stored "EC4" in
      // JSON quotes compares as plain EC4.
      return Object.fromEntries(
        facts.map((fact) => [fact.fact_key, [JSON.parse(fact.value_json), fact.source_kind]]),
      );
    },
  };
}

test('a fact gives way to the owner, and to an agent only when nobody stands for it', async () => {
  const { call, siteUid, workspace, asAgent, facts } = await siteWithCode();
  const licence = { siteUid, factKey: 'trade_licence', value: 'EC1' };
  // Stored directly, since a licence_register source sent by an agent would be recorded as
  // site_facts_file, as the licence_class case below shows.
  upsertVerifiedFact(workspace, { ...licence, sourceKind: 'licence_register' });

  const fromFile = { ...licence, value: 'EC2', sourceKind: 'site_facts_file' } as const;
  await expect(asAgent('facts.upsert', fromFile)).rejects.toMatchObject({ code: 'conflict' });
  // Whatever an agent says of its source, nobody has checked it.
  const unproven = { ...licence, sourceKind: 'licence_register' } as const;
  await expect(asAgent('facts.upsert', { ...unproven, value: 'EC3' })).rejects.toMatchObject({
    code: 'conflict',
  });
  // No fact has this key yet, so the agent's value is accepted, but under the weaker source.
  await asAgent('facts.upsert', { ...unproven, factKey: 'licence_class', value: 'A' });
  expect(await facts()).toMatchObject({ licence_class: ['A', 'site_facts_file'] });
  // The agent may replace A with B, because A was only an agent's word.
  await asAgent('facts.upsert', { ...unproven, factKey: 'licence_class', value: 'B' });
  // The owner's EC4 replaces even the value from the register, which the agent could not touch.
  const { fact } = await call('facts.upsert', { ...licence, value: 'EC4', sourceKind: 'owner_confirmed' });
  expect(await facts()).toMatchObject({ trade_licence: ['EC4', 'owner_confirmed'] });
  expect(fact).toMatchObject({ value_json: '"EC4"', expires_at: null });

  const claimed = asAgent('facts.upsert', { ...licence, value: 'EC5', sourceKind: 'licence_register' });
  await expect(claimed).rejects.toMatchObject({ details: { reason: 'more_trusted_fact' } });
  const own = { ...licence, sourceKind: 'owner_confirmed' } as const;
  // The source alone is the reason here: an agent can't speak for the owner, whatever the value.
  await expect(asAgent('facts.upsert', own)).rejects.toMatchObject({ details: { reason: 'owner_only' } });
  // This source can't be claimed by hand at all, not even by the owner, and the error names the
  // field at fault.
  for (const ask of [call, asAgent]) {
    const looked = ask('facts.upsert', { ...licence, sourceKind: 'abr_lookup' });
    await expect(looked).rejects.toMatchObject({ details: { field: 'sourceKind' } });
  }
  // Each entry spoils one field of an otherwise good input: a blank key, a date that can't be
  // read, an unknown site.
  for (const wrong of [{ factKey: ' ' }, { expiresAt: 'next year' }, { siteUid: 'gone' }]) {
    await expect(call('facts.upsert', { ...own, ...wrong })).rejects.toThrow();
  }
  // None of the refused calls left a trace: each key still has the last value that was accepted.
  expect(await facts()).toEqual({
    trade_licence: ['EC4', 'owner_confirmed'],
    licence_class: ['B', 'site_facts_file'],
  });
});

test('an agent corrects what agents have recorded, and says again what the facts file says', async () => {
  const { call, siteUid, asAgent, facts, writeFacts } = await siteWithCode();
  const source = { siteUid, sourceKind: 'site_facts_file' } as const;
  const say = (factKey: string, value: string, more = {}) =>
    asAgent('facts.upsert', { ...source, factKey, value, ...more });
  writeFacts({ callout_fee: '$99' });
  // The owner's pull makes $99 the file's word, so it ranks above what an agent says, although
  // both carry the source site_facts_file.
  await call('facts.syncFile', { siteUid, direction: 'pull' });
  const [fromFile] = (await call('facts.list', { siteUid })).facts;
  // Repeating the known value is accepted but changes nothing: the past expiry date and the
  // sourceRef are dropped, and the stored row comes back as it was.
  const again = await say('callout_fee', '$99', { expiresAt: '2020-01-01', sourceRef: 'Me' });
  expect(again).toEqual({ fact: fromFile });
  // The second call replaces the first, since both values come from an agent.
  await say('warranty', '5 years');
  await say('warranty', '7 years');
  const confirmed = { ...source, factKey: 'warranty', value: '7 years' };
  await call('facts.upsert', { ...confirmed, sourceKind: 'owner_confirmed' });

  const refused = { details: { reason: 'more_trusted_fact' } };
  await expect(say('callout_fee', '$89')).rejects.toMatchObject(refused);
  // Once the owner has confirmed a fact, even the same value is refused, unlike the repeated $99
  // above.
  for (const value of ['7 years', '10 years'])
    await expect(say('warranty', value)).rejects.toMatchObject(refused);
  expect(await facts()).toEqual({
    callout_fee: ['$99', 'site_facts_file'],
    warranty: ['7 years', 'owner_confirmed'],
  });
});

test('an agent records a fact, a job or a decision with one call', async () => {
  const { siteUid, asAgent, readFacts, facts } = await siteWithCode();
  const record = { siteUid, mode: 'fact', factKey: 'warranty_terms', sourceKind: 'site_facts_file' } as const;
  const warranty = { ...record, value: '5 years', expiresAt: '2026-12-01', idempotencyKey: 'k1' };
  // The fact is saved and written to the file in one call. The plain date becomes midnight UTC,
  // which the world's clock has already passed, so the fact is saved and reported as expired.
  const saved = await asAgent('facts.save', { ...warranty, syncSiteFactsFile: true });
  expect(saved).toMatchObject({
    mode: 'fact',
    fact: { expires_at: '2026-12-01T00:00:00Z' },
    isExpired: true,
    syncedFile: { pushedCount: 1 },
  });
  expect(readFacts()).toMatchObject({ warranty_terms: '5 years' });

  const number = { ...record, factKey: 'business_reg', validateAbn: true };
  // With the last digit 7 the weighted sum is 553, which leaves 19 when divided by 89. The
  // checksum fails, so nothing is saved and no register is asked, but the call itself succeeds
  // with a note.
  expect(await asAgent('facts.save', { ...number, value: '51 824 753 557' })).toMatchObject({
    fact: null,
    abrLookup: { checksumValid: false, abrQueried: false, savedFact: null, note: expect.any(String) },
  });
  // With the last digit 6 the sum is 534, exactly 6 times 89, so the fact is saved. syncedFile is
  // null because this call did not ask for the file to be written.
  expect(await asAgent('facts.save', { ...number, value: '51 824 753 556' })).toMatchObject({
    fact: { fact_key: 'business_reg' },
    abrLookup: { abn: '51824753556', checksumValid: true, entityName: null },
    syncedFile: null,
  });
  // The number with the wrong checksum left no fact, so there is one business_reg from the second
  // attempt only.
  expect(Object.keys(await facts())).toEqual(['business_reg', 'warranty_terms']);

  const job = { locality: 'Fremantle', jobDate: '2026-11-08', summary: 'Switchboard' };
  expect(await asAgent('facts.save', { siteUid, mode: 'local_proof', ...job })).toMatchObject({
    item: { locality: 'Fremantle', source: 'manual' },
  });
  const decision = { category: 'content', title: 'No blog', rationale: 'Nobody reads it.' };
  expect(await asAgent('facts.save', { siteUid, mode: 'decision', ...decision })).toMatchObject({
    decision: { title: 'No blog', status: 'active' },
  });
  // The mode alone is not enough: each one needs its own fields, and without them the input is
  // invalid.
  for (const mode of ['fact', 'local_proof', 'decision'] as const) {
    await expect(asAgent('facts.save', { siteUid, mode })).rejects.toMatchObject({ code: 'invalid_input' });
  }
});

test('an agent leaves what others say in the facts file, which the owner may have corrected since it was read', async () => {
  const { call, siteUid, asAgent, facts, writeFacts, readFacts } = await siteWithCode();
  const record = (factKey: string, value: string) => {
    // Saves as an agent and writes the file in the same call, so each use tests both who may
    // change the fact and who may change the line.
    const fact = { mode: 'fact', factKey, value, sourceKind: 'site_facts_file' } as const;
    return asAgent('facts.save', { siteUid, ...fact, syncSiteFactsFile: true });
  };
  writeFacts({ callout_fee: '$99', phone: '' });
  await call('facts.syncFile', { siteUid, direction: 'pull' });
  await call('facts.upsert', { siteUid, factKey: 'phone', value: '08 1', sourceKind: 'owner_confirmed' });
  // The owner corrects the fee by hand after the pull, so the store still has $99 while the file
  // has $109.
  writeFacts({ callout_fee: '$109', phone: '' });
  await record('warranty', '5 years');
  await record('warranty', '7 years');
  // The agent's sync fills the empty phone with the owner's confirmed value and corrects its own
  // warranty, but leaves the $109 it did not write, even though the store says $99.
  expect(readFacts()).toEqual({ callout_fee: '$109', phone: '08 1', warranty: '7 years' });

  await call('facts.syncFile', { siteUid, direction: 'pull' });
  expect(await facts()).toMatchObject({ callout_fee: ['$109', 'site_facts_file'] });
  // An agent said so once, and says it again, but now it is the owner who does.
  writeFacts({ warranty: '5 years' });
  // The line was retyped by hand, so it is no longer the agent's. Both calls are accepted and
  // change the store, but the file keeps 5 years.
  for (const value of ['5 years', '9 years']) await record('warranty', value);
  expect(readFacts()).toMatchObject({ warranty: '5 years' });
  await call('facts.syncFile', { siteUid, direction: 'pull' });
  const refused = { details: { reason: 'more_trusted_fact' } };
  // The pull has made the file's 5 years the stored fact. From now on the agent is refused
  // outright, where before only the file was spared.
  await expect(record('warranty', '9 years')).rejects.toMatchObject(refused);

  writeFacts({ callout_fee: '$119' });
  await call('facts.syncFile', { siteUid, direction: 'push' });
  // A push asked for by the owner does write over the file: the stored $109 replaces $119. Only an
  // agent's sync spares such lines.
  expect(readFacts()).toMatchObject({ callout_fee: '$109' });
});

test('an agent corrects in the facts file what agents had recorded before it was noted which lines are theirs', async () => {
  const { call, siteUid, workspace, asAgent, facts, writeFacts, readFacts } = await siteWithCode();
  const record = (factKey: string, value: string) => {
    const fact = { mode: 'fact', factKey, value, sourceKind: 'site_facts_file' } as const;
    return asAgent('facts.save', { siteUid, ...fact, syncSiteFactsFile: true });
  };
  await record('warranty', '5 years');
  // Adds a fee by hand next to the warranty line that the agent's sync has just written.
  writeFacts({ ...readFacts(), callout_fee: '$99' });
  // Takes away the notes about which lines agents wrote, which leaves the workspace as it was
  // before such notes were kept.
  workspace.db.exec("DELETE FROM workspace_meta WHERE key LIKE 'site.agent_facts_written.%'");
  // The first versions that noted it began with none.
  workspace.setMeta(`site.agent_facts_in_file.${siteUid}`, '[]');
  // Saying $99, which the file already says, must not make the line the agent's, or the $89 that
  // follows would replace it.
  for (const fee of ['$99', '$89']) await record('callout_fee', fee);
  await record('warranty', '7 years');
  // The owner said so first.
  expect(readFacts()).toMatchObject({ warranty: '7 years', callout_fee: '$99' });
  await call('facts.syncFile', { siteUid, direction: 'pull' });
  // The pull read the warranty from the file, but the line is still known as the agent's, so its
  // next correction is accepted. A line typed by the owner would be refused here.
  await record('warranty', '9 years');
  expect(await facts()).toMatchObject({ warranty: ['9 years', 'site_facts_file'] });
});

test("what the owner typed in the window is the same as the file's number or list", async () => {
  const { call, siteUid, facts, writeFacts, readFacts } = await siteWithCode();
  const inFile = { fee: 20, areas: ['Perth', 'Fremantle'], years: 5, phone: '1' };
  writeFacts(inFile);
  // All values are typed as text. The list even has a space after its comma, so it matches the
  // file's list only if the content is compared and not the raw text.
  const typed = { fee: '20', areas: '["Perth", "Fremantle"]', years: '7', phone: '1' };
  for (const [factKey, value] of Object.entries(typed))
    await call('facts.upsert', { siteUid, factKey, value, sourceKind: 'owner_confirmed' });
  const { changes } = await call('facts.syncFile', { siteUid, direction: 'both', dryRun: true });
  // Only years differs, 7 against 5. isKept says that the owner's typed value stands and the
  // file's does not come in.
  expect(changes).toEqual([{ factKey: 'years', before: '"7"', after: '5', isKept: true }]);
  await call('facts.syncFile', { siteUid, direction: 'both' });
  // Only years is written. The fee stays the number 20 and areas stays a list, since equal values
  // are not rewritten as text.
  expect(readFacts()).toEqual({ ...inFile, years: '7' });
  const [fee] = (await call('facts.list', { siteUid })).facts.filter(({ fact_key }) => fact_key === 'fee');
  await call('facts.delete', { siteUid, id: fee!.id });
  await call('facts.syncFile', { siteUid, direction: 'pull' });
  // The fee was deleted as the text 20, and the file's number 20 counts as the same value, so the
  // pull does not bring it back.
  expect(Object.keys(await facts())).toEqual(['areas', 'phone', 'years']);
});

test('a fact that cannot reach the facts file is not saved either', async () => {
  const { call, workspace } = await siteWithCode();
  // A second site without a repo_path, so it has no folder where a facts file could be.
  const siteUid = siteIn(workspace);
  const fact = {
    mode: 'fact',
    factKey: 'warranty',
    value: '5 years',
    sourceKind: 'owner_confirmed',
  } as const;
  const saved = call('facts.save', { siteUid, ...fact, syncSiteFactsFile: true, idempotencyKey: 'k1' });
  await expect(saved).rejects.toMatchObject({ details: { reason: 'no_repo' } });
  // The save and the file go together: when the file can't be written, the fact is not kept
  // either, so the caller can simply try again.
  expect((await call('facts.list', { siteUid })).facts).toEqual([]);
});

test('facts are pulled from the file where nothing better is known, and pushed over its entries', async () => {
  const { call, siteUid, workspace, facts, factsFile, writeFacts, readFacts } = await siteWithCode();
  const pull = { siteUid, direction: 'pull' } as const;
  // A pull needs a file that exists, while the sync in both directions below creates one.
  await expect(call('facts.syncFile', pull)).rejects.toMatchObject({ code: 'not_found' });
  await call('facts.upsert', { siteUid, factKey: 'phone', value: '08 1', sourceKind: 'owner_confirmed' });
  expect(await call('facts.syncFile', { siteUid, direction: 'both' })).toEqual({
    siteUid,
    filePath: factsFile,
    direction: 'both',
    pulledCount: 0,
    pushedCount: 1,
  });
  expect(readFacts()).toMatchObject({ business_name: '', business_reg: '', phone: '08 1' });
  // The template's own entries are no facts, nor are those that earlier files began with.
  writeFacts({ ...readFacts(), business_name: 'Example Trade Co', business_reg: '00 000 000 000' });
  // A leftover sample name or number does not count as a fact, and the phone already equals the
  // stored one, so nothing is pulled.
  expect(await call('facts.syncFile', pull)).toMatchObject({ pulledCount: 0 });

  writeFacts({
    $schema: 'x',
    phone: '08 2',
    business_name: 'Sparky',
    service_areas: ['Perth'],
    trade_licence: ' ',
  });
  // Two of five entries come in: business_name and service_areas. $schema is not a fact, the phone
  // is already confirmed by the owner, and a blank licence says nothing.
  expect(await call('facts.syncFile', pull)).toMatchObject({ pulledCount: 2, pushedCount: 0 });
  expect(await facts()).toEqual({
    business_name: ['Sparky', 'site_facts_file'],
    phone: ['08 1', 'owner_confirmed'],
    service_areas: [['Perth'], 'site_facts_file'],
  });

  const known = { siteUid, factKey: 'business_name', sourceKind: 'site_facts_file' } as const;
  // Gives the same value an expiry date, directly in the store, to see whether a sync preserves
  // it.
  upsertVerifiedFact(workspace, { ...known, value: 'Sparky', expiresAt: '2027-01-01T00:00:00Z' });
  // Reads the first row, which is business_name here, ahead of phone and service_areas.
  const expiry = async () => (await call('facts.list', { siteUid })).facts[0]!.expires_at;
  await call('facts.syncFile', { siteUid, direction: 'both' });
  expect(await expiry()).toBe('2027-01-01T00:00:00Z');
  // The push replaces the phone with the owner's 08 1 and leaves the entries that are no facts,
  // $schema and the blank licence, as they were.
  expect(readFacts()).toEqual({
    $schema: 'x',
    phone: '08 1',
    business_name: 'Sparky',
    service_areas: ['Perth'],
    trade_licence: ' ',
  });
  writeFacts({ business_name: 'Sparky & Co' });
  await call('facts.syncFile', pull);
  // The expiry belonged to the old value, so a new value from the file starts without one.
  expect(await expiry()).toBeNull();
});

test('what the file would change is told first, and nothing else is taken from it then', async () => {
  const { call, siteUid, facts, writeFacts } = await siteWithCode();
  const pull = { siteUid, direction: 'pull' } as const;
  await call('facts.upsert', { siteUid, factKey: 'phone', value: '08 1', sourceKind: 'owner_confirmed' });
  writeFacts({ warranty: '5 years', areas: ['Perth'] });
  // Makes warranty and areas known facts, so that the next version of the file holds a change, an
  // unchanged entry, a new key and a value the owner overrules.
  await call('facts.syncFile', pull);
  writeFacts({ phone: '08 2', warranty: '25 years', areas: ['Perth'], trade_licence: 'PL 9999' });
  const before = await facts();
  const { changes, revision = '' } = await call('facts.syncFile', { ...pull, dryRun: true });
  // What would change comes first and what is kept comes last. areas is missing because it is the
  // same on both sides, and before is null for a key that has no fact yet.
  expect(changes).toEqual([
    { factKey: 'warranty', before: '"5 years"', after: '"25 years"' },
    { factKey: 'trade_licence', before: null, after: '"PL 9999"' },
    { factKey: 'phone', before: '"08 1"', after: '"08 2"', isKept: true },
  ]);
  // The file changes between the dry run and the real one, so the revision no longer matches. The
  // whole pull is refused, and neither 25 nor 99 years is stored.
  writeFacts({ warranty: '99 years' });
  const stale = { details: { reason: 'stale_revision' } };
  await expect(call('facts.syncFile', { ...pull, revision })).rejects.toMatchObject(stale);
  expect(await facts()).toEqual(before);
});

test('what the owner deleted stays away until its file says something new', async () => {
  const { call, siteUid, facts, writeFacts } = await siteWithCode();
  // Despite its name this syncs both ways, so a push runs as well, and it must not bring deleted
  // facts back either.
  const pull = () => call('facts.syncFile', { siteUid, direction: 'both' });
  writeFacts({ phone: '08 1', service_areas: ['Perth', 'Fremantle'] });
  await pull();
  for (const { id } of (await call('facts.list', { siteUid })).facts)
    await call('facts.delete', { siteUid, id });
  // The file still holds both values, yet neither returns, because the deletion is remembered
  // together with the value.
  expect(await pull()).toMatchObject({ pulledCount: 0 });
  writeFacts({ phone: '08 2', service_areas: ['Perth', 'Fremantle'] });
  await pull();
  // Only the phone has a new value in the file, so only the phone comes back.
  expect(await facts()).toEqual({ phone: ['08 2', 'site_facts_file'] });

  // Both rows share suburb and date and differ only in the description, so they must count as two
  // separate jobs.
  const csvText = 'Suburb,Date,Description\nPerth,2026-11-08,Lights\nPerth,2026-11-08,Oven';
  await call('proof.importCsv', { siteUid, csvText });
  const { localProof } = await call('facts.list', { siteUid });
  await call('proof.delete', { siteUid, id: localProof[0]!.id });
  // Neither row is imported again: one is still there and the other was deleted by the owner.
  expect(await call('proof.importCsv', { siteUid, csvText })).toMatchObject({ itemsImported: 0 });
  expect((await call('facts.list', { siteUid })).localProof).toEqual(localProof.slice(1));
});

test('records that are too long for one answer are refused, and those there are can be seen and deleted', async () => {
  const { call, siteUid, workspace, asAgent, writeFacts } = await siteWithCode();
  const value = 'x'.repeat(5_000_000);
  const refused = [
    asAgent('facts.upsert', { siteUid, factKey: 'a', value, sourceKind: 'site_facts_file' }),
    asAgent('facts.saveDecision', { siteUid, category: 'a', title: 'a', rationale: value }),
    asAgent('proof.add', {
      siteUid,
      locality: 'a',
      jobDate: '2026-11-08',
      summary: 'a',
      reviewExcerpt: value,
    }),
    asAgent('locations.upsert', { siteUid, label: 'a', serviceAreas: [value] }),
  ];
  // All four kinds of record have the limit, even where the long text sits in an optional field or
  // inside a list.
  for (const saved of refused) await expect(saved).rejects.toMatchObject({ details: { reason: 'too_long' } });
  writeFacts({ long: value.slice(0, 200_000) });
  // The file's value is much shorter, 200,000 characters, and is still refused. The message names
  // the key, so the owner can find the entry.
  await expect(call('facts.syncFile', { siteUid, direction: 'pull' })).rejects.toThrow('“long”');

  // Stored directly, past the limit that the methods keep, to stand for long records that are
  // already there.
  const [first, second, short] = [value, value, 'short'].map((text, at) =>
    upsertVerifiedFact(workspace, {
      siteUid,
      factKey: `fact ${at}`,
      value: text,
      sourceKind: 'owner_confirmed',
    }),
  );
  // The two long values don't fit into one answer together, so the second is left out. The short
  // one after it still fits, so one long record does not hide all that follow.
  expect((await call('facts.list', { siteUid })).facts).toEqual([first, short]);
  await call('facts.delete', { siteUid, id: first!.id });
  // With the first one deleted there is room for the second, so the owner can reach every long
  // record by deleting those before it.
  expect((await call('facts.list', { siteUid })).facts).toEqual([second, short]);
});

test('a facts file that is damaged or leads elsewhere is left alone', async () => {
  const { call, workspace, siteUid, repository, factsFile, facts } = await siteWithCode();
  writeFileSync(factsFile, '{"phone": ');
  // Even a push, which needs nothing from the file, must not replace one it can't read, since the
  // owner's entries would be lost.
  for (const direction of ['pull', 'push', 'both'] as const) {
    const synced = call('facts.syncFile', { siteUid, direction });
    await expect(synced).rejects.toMatchObject({ details: { reason: 'facts_file_unreadable' } });
  }
  expect(readFileSync(factsFile, 'utf8')).toBe('{"phone": ');

  const outside = temporaryFolder();
  // The file outside is valid JSON, so the refusals below are about where it lies and not about
  // what it says.
  writeFileSync(join(outside, 'site-facts.json'), '{"phone":"08 9"}');
  mkdirSync(join(repository, 'linked'));
  symlinkSync(join(outside, 'site-facts.json'), join(repository, 'linked', 'site-facts.json'));
  // Here the folder itself is the link, while above only the file is. The two give different
  // reasons.
  symlinkSync(outside, join(repository, 'elsewhere'));
  // The last two use no link: one path climbs out of the repository by name, and the other leads
  // to a folder that does not exist.
  for (const [app_subdir, reason] of [
    ['linked', 'facts_file_unreadable'],
    ['elsewhere', 'outside_repo'],
    ['..', 'outside_repo'],
    ['gone', 'repo_missing'],
  ]) {
    const other = siteIn(workspace, { repo_path: repository, app_subdir: app_subdir! });
    const synced = call('facts.syncFile', { siteUid: other, direction: 'both' });
    await expect(synced, app_subdir).rejects.toMatchObject({ details: { reason } });
  }
  expect(await facts()).toEqual({});
});

test("a decision recorded again changes, but an agent can't change the owner's", async () => {
  const { call, siteUid, asAgent } = await siteWithCode();
  const decision = { siteUid, category: 'content', title: 'No blog', rationale: 'Nobody reads it.' };
  const { decision: first } = await call('facts.saveDecision', decision);
  // The title differs only in its capital, yet it counts as the owner's decision. Otherwise this
  // would be saved as a new one and not refused.
  await expect(
    asAgent('facts.saveDecision', { ...decision, title: 'no blog', status: 'rejected' }),
  ).rejects.toMatchObject({ details: { reason: 'owner_only' } });
  const agents = { ...decision, title: 'Short titles' };
  await asAgent('facts.saveDecision', agents);
  // An agent may change the status of its own decision, as the owner does with the other one in
  // the next call.
  await asAgent('facts.saveDecision', { ...agents, status: 'superseded' });
  await call('facts.saveDecision', { ...decision, status: 'superseded' });
  const { decisions } = await call('facts.listDecisions', { siteUid });
  // Four accepted calls leave two rows, so a repeated title updates its row. The list is sorted
  // because its order is not what is tested.
  expect(decisions.map(({ title, status }) => `${title}: ${status}`).sort()).toEqual([
    'No blog: superseded',
    'Short titles: superseded',
  ]);
  // The owner's decision keeps its id when it changes, so references to it stay good.
  expect(decisions.map(({ id }) => id)).toContain(first.id);
});

test('a dry run tells which open Work Orders rely on a record, and its deletion is logged once', async () => {
  const { call, siteUid, workspace } = await siteWithCode();
  const { fact } = await call('facts.upsert', {
    siteUid,
    factKey: 'trade_licence',
    value: 'EC1',
    sourceKind: 'owner_confirmed',
  });
  const job = { siteUid, locality: 'Fremantle', jobDate: '2026-11-08', summary: 'Switchboard' };
  const { item } = await call('proof.add', job);
  const { decision } = await call('facts.saveDecision', {
    siteUid,
    category: 'content',
    title: 'No blog',
    rationale: 'Nobody reads it.',
  });
  // Makes a Work Order whose claim audit relies on one record. matchedFactKey holds the key of a
  // fact or, for a job proof, its id.
  const audited = (title: string, status: 'needs_input' | 'merged', matchedFactKey: string) => {
    const order = { siteUid, kind: 'page_refresh', playbookSlug: 'page-refresh', briefMd: '' } as const;
    const { id } = createWorkOrder(workspace, { ...order, title });
    const finding = {
      category: 'licence',
      extracted: 'Licence EC1',
      status: 'verified',
      matchedFactKey,
      detail: '',
    };
    updateWorkOrderVerification(workspace, id, { status, claimAuditJson: { findings: [finding] } });
  };
  audited('Open', 'needs_input', 'trade_licence');
  // Relies on the same licence as the first order but is already merged, so the dry run must leave
  // it out.
  audited('Merged', 'merged', 'trade_licence');
  audited('Suburb', 'needs_input', item.id);

  // Each row gives the method, the id, the label people see and the titles expected to rely on it.
  // The label of a fact is its key with a space for the underscore, and that of a proof is its
  // suburb and date.
  const records = [
    ['facts.delete', fact.id, 'trade licence', ['Open']],
    ['proof.delete', item.id, 'Fremantle, 8 Nov 2026', ['Suburb']],
    ['facts.deleteDecision', decision.id, 'No blog', []],
  ] as const;
  for (const [method, id, label, titles] of records) {
    const preview = await call(method, { siteUid, id, dryRun: true });
    // A dry run has no activityId because it writes no activity. It must also leave the record in
    // place, or the real deletion below would not find it.
    expect(preview).toMatchObject({ dryRun: true, deleted: false, record: { id, label }, activityId: null });
    expect(preview.reliedOnBy.map(({ title }) => title)).toEqual(titles);

    // Counted just before the real deletion, so the difference of 1 belongs to that call alone.
    const before = (await call('activity.list')).events.length;
    const { deleted, activityId } = await call(method, { siteUid, id });
    const { events } = await call('activity.list');
    expect({ deleted, written: events.length - before }).toEqual({ deleted: true, written: 1 });
    expect(events[0]).toMatchObject({
      id: activityId,
      actor: 'owner',
      summary: expect.stringContaining(label),
    });
    // Deleting the same record twice is an error and not a silent success.
    await expect(call(method, { siteUid, id })).rejects.toMatchObject({ code: 'not_found' });
  }
  expect(await call('facts.list', { siteUid })).toEqual({ facts: [], localProof: [] });
});
