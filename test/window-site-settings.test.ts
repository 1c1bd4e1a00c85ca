/*
 * Checks the settings of a site through the window: its profile, locations, build checks, facts
 * and removal. Tests add their sites through the service with addSite, then mostly go straight to
 * a group of settings with openGroup. Calls to the service while the window is open play the part
 * of changes made elsewhere, so their place between typing and saving matters. Results are read
 * from the screen and, where something is stored, often from the service too.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { updateWorkOrderVerification } from '#engine/storage/workspace/work-order-progress.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { DAY_MS } from '#shared/durations.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { startWorld, type World } from './world/world.ts';

/** Opens a group of a site's settings on an otherwise empty workspace. */
async function openGroup({ window }: World, group: string, siteUid: string) {
  const page = await window();
  // Group and site both travel in the hash. Nothing here waits for the group to show, so callers
  // have to wait for something in it.
  await page.evaluate(`location.hash = '#/settings/${group}?site=${siteUid}'`);
  return page;
}

async function addSite({ call }: World, name: string): Promise<string> {
  // The name also makes the domain: Acme gives acme and acme.example. A name with a space would
  // put that space into the domain, so the tests use single words.
  const slug = name.toLowerCase();
  const { site } = await call('sites.create', { slug, name, domain: `${slug}.example`, url: '' });
  return site.site_uid;
}

test('what is typed in one part of a profile outlasts a save in another, and a new place stays in its form', async () => {
  const world = await startWorld();
  const { call } = world;
  const siteUid = await addSite(world, 'Acme');
  // Set outside the form, so that the later save of the name can be seen to leave it alone.
  await call('sites.update', { siteUid, monthlyBudgetMicros: 4_000 });
  const old = { siteUid, label: 'Old shop', centerLat: -31, centerLng: 115, serviceAreas: ['Cottesloe'] };
  await call('locations.upsert', old);
  const page = await openGroup(world, 'profile', siteUid);

  const name = page.getByLabel('Display Name');
  await expect.poll(() => name.inputValue()).toBe('Acme');
  await name.fill(' Acme Pty ');
  const areas = page.getByLabel('Service areas (suburbs');
  // The site has no service areas of its own yet, and those of its location show as the
  // placeholder.
  expect(await areas.getAttribute('placeholder')).toBe('Cottesloe');
  // Commas and line breaks both separate, and a repeat that differs only in case is dropped: three
  // entries become Perth and Fremantle.
  await areas.fill('Perth, perth\nFremantle');
  await page.getByRole('button', { name: 'Save Service Areas' }).press('Enter');
  await page.getByText('In use: Perth, Fremantle').waitFor();
  // Saving the areas must not reload the name field. What was typed is still there, outer spaces
  // included, and they are cut only when the name itself is saved.
  expect(await name.inputValue()).toBe(' Acme Pty ');
  await name.press('Enter');
  await page.getByText('Saved site profile and capabilities.').waitFor();
  expect((await call('sites.get', { siteUid })).site).toMatchObject({
    name: 'Acme Pty',
    monthly_budget_micros: 4_000,
  });

  const brand = page.getByLabel('Brand Exclude Regex');
  await brand.fill('Acme Pty');
  // Shift+Enter starts a new line where Enter alone saves. The second line is typed key by key,
  // because fill would replace the first.
  await brand.press('Shift+Enter');
  await brand.pressSequentially('Acme Locks');
  await brand.press('Enter');
  const saved = async () => (await call('sites.get', { siteUid })).site.brand_exclude_regex;
  await expect.poll(saved).toBe('Acme Pty\nAcme Locks');
  expect(await brand.inputValue()).toBe('Acme Pty\nAcme Locks');

  const place = page.getByRole('form', { name: 'Business location' });
  await place.getByRole('button', { name: 'Add another location' }).click();
  const label = place.getByLabel('Business name');
  await label.fill('New shop');
  await label.press('Enter');
  await place.getByText('Enter the latitude and longitude, or paste them.').waitFor();
  // The first Enter was refused for want of coordinates. They are now taken out of the pasted map
  // address: the latitude -31.95 turns up in the stored location below.
  await place.getByLabel('Paste coordinates').fill('https://www.google.com/maps/@-31.95,115.86,17z');
  await label.press('Enter');
  await place.getByText('Location saved.').waitFor();
  await page.getByRole('group', { name: 'Location to edit' }).waitFor();
  // With two places to choose from, the form must stay on the one just saved and not fall back to
  // Old shop, the first in the list.
  expect(await label.inputValue()).toBe('New shop');
  const { locations } = await call('locations.list', { siteUid });
  expect(locations).toMatchObject([
    { label: 'Old shop', center_lat: -31 },
    { label: 'New shop', center_lat: -31.95 },
  ]);
  // Deleted elsewhere, it takes along what was typed: the place that shows now isn't to be saved with that.
  await label.fill('Newer shop');
  await call('locations.delete', { id: locations[1]!.id });
  await expect.poll(() => label.inputValue()).toBe('Old shop');
});

test('no earlier “Saved” stands beside build checks that are refused', async () => {
  const world = await startWorld({ dueTasks: [] });
  const page = await openGroup(world, 'site_agents', await addSite(world, 'Acme'));
  const repository = page.getByLabel('GitHub repository');
  const saved = page.getByText('Saved build verification.');
  await repository.fill('acme/website');
  await repository.press('Enter');
  await saved.waitFor();
  // Three parts where owner and name are wanted, so the save is refused.
  await repository.fill('acme/website/main');
  await repository.press('Enter');
  await page.getByRole('alert').waitFor();
  // count() answers at once, so the alert has to be there first. The message of the save before
  // must be gone by then.
  expect(await saved.count()).toBe(0);
});

test('a site that others add takes nobody away from the one whose settings are being typed', async () => {
  const world = await startWorld({ dueTasks: [] });
  await addSite(world, 'Bellwren');
  const page = await world.window();
  // Nobody has chosen a site, so it is the first one's.
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page.getByRole('button', { name: 'Profile and data sources' }).click();
  const name = page.getByLabel('Display Name');
  await expect.poll(() => name.inputValue()).toBe('Bellwren');
  await name.fill('Bellwren & Daughters');
  // By name Acme sorts before Bellwren, so a screen that still followed the first site could
  // switch to it now and lose what is being typed.
  await addSite(world, 'Acme');
  // Until the window has heard of the new site, an unchanged field proves nothing.
  await page.getByRole('button', { name: /^Acme/ }).first().waitFor();
  expect(await name.inputValue()).toBe('Bellwren & Daughters');
});

test('a fact is deleted once the owner knows what rests on it, and a removed site makes way for the next', async () => {
  const world = await startWorld();
  const { call, service } = world;
  const siteUid = await addSite(world, 'Acme');
  await addSite(world, 'Zenith');
  const { workspace } = service.context.stores;
  const fact = { siteUid, factKey: 'trade_licence', value: 'EC1', sourceKind: 'owner_confirmed' } as const;
  await call('facts.upsert', fact);
  const order = { siteUid, kind: 'page_refresh', playbookSlug: 'page-refresh', briefMd: '', title: 'Prices' };
  // The object's kind is widened to a plain string, so the cast is needed to fit the parameter's
  // type.
  const { id } = createWorkOrder(workspace, order as Parameters<typeof createWorkOrder>[1]);
  const finding = { category: 'licence', extracted: 'Licence EC1', matchedFactKey: 'trade_licence' };
  // The finding names the fact's key, and that ties the open order to the fact: the question about
  // deleting has to mention it.
  updateWorkOrderVerification(workspace, id, {
    status: 'needs_input',
    claimAuditJson: { findings: [{ ...finding, status: 'verified', detail: '' }] },
  });

  const page = await openGroup(world, 'facts', siteUid);
  const question = page.getByRole('alertdialog');
  await page.getByRole('button', { name: 'Delete the fact trade_licence' }).press('Enter');
  await question.getByText('An open Work Order relies on it:').waitFor();
  // Escape answers no. The fact must still be stored before it is deleted in earnest.
  await page.keyboard.press('Escape');
  expect((await call('facts.list', { siteUid })).facts).toHaveLength(1);
  await page.getByRole('button', { name: 'Delete the fact trade_licence' }).click();
  await question.getByRole('button', { name: 'Delete verified fact' }).click();
  await page.getByText(/^Deleted the verified fact trade_licence\. Check the Work Orders/).waitFor();
  await page.getByText('No verified facts recorded for this site yet.').waitFor();

  await page.getByRole('button', { name: 'Export or remove', exact: true }).click();
  await page.getByRole('button', { name: 'Export or remove…' }).click();
  await page.getByRole('button', { name: 'Remove Acme for good…' }).click();
  // Case counts and outer spaces don't: "acme" leaves the button disabled, while " Acme " is
  // accepted on Enter.
  await question.getByRole('textbox').fill('acme');
  expect(await question.getByRole('button', { name: 'Remove Acme' }).isDisabled()).toBe(true);
  await question.getByRole('textbox').fill(' Acme ');
  await page.keyboard.press('Enter');
  await page.getByText(/^Acme was removed: \d+ records deleted\./).waitFor();
  // The checked option is what the select shows now. With Acme gone it must have moved to the one
  // site left.
  const chosen = page.getByRole('combobox', { name: 'Select site to configure' }).locator('option:checked');
  await expect.poll(() => chosen.innerText()).toBe('Zenith');
  expect((await call('sites.list')).sites.map(({ name }) => name)).toEqual(['Zenith']);

  await page.getByRole('button', { name: 'Export or remove…' }).click();
  await page.getByRole('button', { name: 'Remove Zenith for good…' }).click();
  await question.getByRole('textbox').fill('Zenith');
  await page.keyboard.press('Enter');
  await page.getByText(/^Zenith was removed: /).waitFor();
  await page.getByText('Add a site in Portfolio first').waitFor();
  // Without exact, the name would also match other buttons that merely contain "site".
  await page.getByRole('button', { name: 'Site', exact: true }).click();
  await page.getByText('No site selected').waitFor();
});

test('a fact that ends is renewed where its entry in the Inbox leads', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = await addSite(world, 'Acme');
  const fact = {
    siteUid,
    factKey: 'insurance',
    value: 'A$20 million',
    sourceKind: 'owner_confirmed',
  } as const;
  // Five days from now is near enough for the Inbox to list the fact for renewal.
  await world.call('facts.upsert', { ...fact, expiresAt: new Date(Date.now() + 5 * DAY_MS).toISOString() });
  const page = await world.window();
  await page.getByRole('button', { name: /^Renew Fact/ }).click();
  const hint = page.getByText('To renew it, save it again above.');
  await hint.waitFor();
  // Key and value are the same as before, so this is a renewal and not a second fact. The hint
  // goes once the fact no longer ends soon.
  await page.getByLabel('Fact Key').fill('insurance');
  await page.getByLabel('Verified Value').fill('A$20 million');
  await page.keyboard.press('Enter');
  await hint.waitFor({ state: 'detached' });
  expect((await world.call('inbox.list')).items.filter(({ kind }) => kind === 'expiring_fact')).toEqual([]);
});

test('a confirmed fact that was replaced by the next one comes back as it was', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = await addSite(world, 'Acme');
  // What is passed in more is spread last, so it can replace the owner as the source.
  const put = (factKey: string, value: unknown, more: { sourceKind?: 'site_facts_file' } = {}) =>
    world.call('facts.upsert', { siteUid, factKey, value, sourceKind: 'owner_confirmed', ...more });
  // Values are stored as JSON text. Parsed and keyed by fact, they can be compared in one go,
  // whatever their order.
  const facts = async () => {
    const listed = (await world.call('facts.list', { siteUid })).facts;
    return Object.fromEntries(listed.map(({ fact_key, value_json }) => [fact_key, JSON.parse(value_json)]));
  };
  const expiresAt = '2099-01-01T00:00:00Z';
  // Longer than Settings takes.
  const prices = Array(300).fill('Taps $120');
  const list = { siteUid, factKey: 'prices', value: prices, sourceRef: 'Price list', expiresAt };
  const { fact } = await world.call('facts.upsert', { ...list, sourceKind: 'owner_confirmed' });
  await put('warranty', '5 years', { sourceKind: 'site_facts_file' });

  const page = await openGroup(world, 'facts', siteUid);
  const value = page.getByLabel('Verified Value');
  const undo = page.getByRole('button', { name: 'Undo' });
  /** Saves a fact, and answers whether that can be taken back. */
  const save = async (key: string, text: string) => {
    await page.getByLabel('Fact Key').fill(key);
    await value.fill(text);
    await page.keyboard.press('Enter');
    await page.getByText(`Saved verified fact "${key}".`).waitFor();
    // count() doesn't wait, so the message and the emptied field must come before it is asked
    // whether Undo is there.
    await expect.poll(() => value.inputValue()).toBe('');
    const isOffered = (await undo.count()) > 0;
    // A message left standing would satisfy the next wait at once when the same key is saved
    // again, as happens with drains.
    if (!isOffered) await page.getByRole('button', { name: 'Dismiss' }).click();
    return isOffered;
  };
  expect(await save('prices', 'Drains $90')).toBe(true);
  await undo.click();
  // Undo also gives back the text that was typed, so that it can be corrected instead of lost.
  await expect.poll(() => value.inputValue()).toBe('Drains $90');
  // The time of verification may differ after the undo. Everything else has to match, including
  // the source reference, the end date and a list too long to be typed here.
  const { verified_at: _, ...asItWas } = fact;
  expect((await world.call('facts.list', { siteUid })).facts[0]).toMatchObject(asItWas);
  expect(await undo.count()).toBe(0);

  // Undo is offered only where a confirmed value is really replaced. The first save replaces
  // nothing, the second repeats the same value, and the third replaces one that came from the
  // facts file. Going from $90 to $95 is the first that counts.
  expect(await save('drains', 'Drains $90')).toBe(false);
  expect(await save('drains', 'Drains $90')).toBe(false);
  expect(await save('warranty', '7 years')).toBe(false);
  expect(await save('drains', 'Drains $95')).toBe(true);
  // Changed from outside between the save and its undo. Putting back $90 would wipe out $99, so
  // the undo has to give way.
  await put('drains', 'Drains $99');
  await undo.click();
  await page.getByText('The fact "drains" has changed since, so it was kept.').waitFor();
  expect(await facts()).toEqual({ prices, drains: 'Drains $99', warranty: '7 years' });
});

test('before the facts file is read, its values that won’t be taken are told with those that will', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call } = world;
  const siteUid = await addSite(world, 'Acme');
  const repository = temporaryFolder();
  await call('sites.update', { siteUid, repoPath: repository });
  await call('facts.upsert', { siteUid, factKey: 'fee', value: '$99', sourceKind: 'owner_confirmed' });
  // The file disagrees with the owner about the fee, $109 against a confirmed $99, and brings a
  // warranty that isn't known yet.
  writeFileSync(join(repository, 'site-facts.json'), '{ "fee": "$109", "warranty": "5 years" }');
  const page = await openGroup(world, 'facts', siteUid);
  const question = page.getByRole('alertdialog');
  for (const [button, kept] of [
    ['Pull File', 'Not taken. It stays: $99'],
    ['Sync Both', 'Not taken. The file goes back to: $99'],
  ] as const) {
    await page.getByRole('button', { name: button }).click();
    const listed = question.getByLabel('New and changed facts').locator('dd');
    // An entry has the file's value on its first line and what becomes of it on the second. The
    // value to be taken comes before the one that isn't.
    await expect.poll(() => listed.allInnerTexts()).toEqual(['5 years\nNew', `$109\n${kept}`]);
    // Cancelling leaves facts and file as they were, so the second button is tried on the same
    // state.
    await question.getByRole('button', { name: 'Cancel' }).click();
  }
});

test('a client that changed its domain gets the new address, and is told what is wrong with a mistyped one', async () => {
  const world = await startWorld();
  const { call } = world;
  await addSite(world, 'Rival');
  const siteUid = await addSite(world, 'Acme');
  await call('sites.update', { siteUid, gscProperty: 'sc-domain:acme.example' });
  const page = await openGroup(world, 'profile', siteUid);
  const address = page.getByLabel('Website address');
  await expect.poll(() => address.inputValue()).toBe('https://acme.example');
  // Typed text on the left, part of the expected answer on the right. The answers all differ, so
  // an alert left from the entry before can't satisfy the wait. The last one fails because Rival
  // holds the domain, with www and path set aside.
  const wrong = {
    example: '"example" is on this computer or a private network',
    'http://': '"http://" is not a web address.',
    'acme plumbing.example': '"acme plumbing.example" is not a web address.',
    'https://www.rival.example/about': 'A site with that domain already exists.',
  };
  for (const [typed, answer] of Object.entries(wrong)) {
    await address.fill(typed);
    await address.press('Enter');
    await page.getByRole('alert').getByText(answer).waitFor();
  }
  // Spaces, capitals, the dot after the host, path and query all go. The address keeps its www,
  // while the domain is stored without it.
  await address.fill(' WWW.Bright-Acme.Example./contact?from=card ');
  await page.getByText('It is saved as https://www.bright-acme.example.').waitFor();
  await page.getByText('The history of sc-domain:acme.example is kept').waitFor();
  await address.press('Enter');
  await page.getByText('Saved site profile and capabilities.').waitFor();
  const placeOf = async () => {
    const { domain, url } = (await call('sites.get', { siteUid })).site;
    return [domain, url];
  };
  expect(await placeOf()).toEqual(['bright-acme.example', 'https://www.bright-acme.example']);

  await address.fill('http://bright-acme.example');
  await address.press('Enter');
  // Polled from the service, because the "Saved" of the earlier save may still be on screen. A
  // typed http stays http; the address without a scheme below gets https.
  await expect.poll(placeOf).toEqual(['bright-acme.example', 'http://bright-acme.example']);
  await address.fill('acme.example');
  await address.press('Enter');
  await expect.poll(placeOf).toEqual(['acme.example', 'https://acme.example']);
});
