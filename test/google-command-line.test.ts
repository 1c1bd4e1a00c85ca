import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { buildCli } from '../scripts/build.ts';
import { drumel } from './support/drumel.ts';
import { startWorld, type World } from './world/world.ts';

test('the owner signs in to Google from the command line', async () => {
  const world = await startWorld();
  const { dataDir, google, call } = world;
  const { clientId: client_id, clientSecret: client_secret } = google.accounts.client;
  const file = join(dataDir, 'client.json');
  writeFileSync(file, JSON.stringify({ installed: { client_id, client_secret } }));
  const args = ['auth', 'google', '--data-dir', dataDir];

  // Not awaited yet, because the command ends only after the visit below, and awaiting it here
  // would wait for ever.
  const refused = drumel([...args, '--client', file]);
  await google.accounts.visit(await shownAddress(world), { refuses: true });
  expect(await refused).toMatchObject({ code: 1, stderr: expect.stringContaining('refused in the browser') });

  // No `--client` this time: the client given with the refused attempt must have been kept.
  const signedIn = drumel(args);
  const address = await shownAddress(world);
  await google.accounts.visit(address);
  const { code, stdout } = await signedIn;
  expect(code).toBe(0);
  expect(stdout).toContain(address);
  expect(stdout).toContain('Signed in to Google as owner@northside.com.au.');

  // The same client under `web` instead of `installed` is refused, and that must not undo the
  // sign-in that already holds.
  const json = JSON.stringify({ web: { client_id, client_secret } });
  writeFileSync(file, json);
  expect(await drumel([...args, '--client', file])).toMatchObject({ code: 1, stdout: '' });
  expect(await call('auth.status')).toMatchObject({ googleAccess: 'connected' });
});

test('a PageSpeed key is piped in, and seen nowhere', async () => {
  const { dataDir, secrets } = await startWorld();
  const args = ['auth', 'pagespeed-key', 'set', '--data-dir', dataDir];
  const child = spawn(process.execPath, [await buildCli(), ...args]);
  child.stdin.end('AIzaSyKey\n');
  expect(await once(child, 'close')).toEqual([0, null]);
  // The line break that ended the piped text is not part of the stored key.
  expect(await secrets.read('pagespeed-insights')).toBe('AIzaSyKey');
});

/** The address that the program tells its user to open. */
function shownAddress({ call }: World): Promise<string> {
  // The check throws until a sign-in is pending, and `waitFor` then asks again. An earlier attempt
  // must have ended first, or its address could be returned.
  return vi.waitFor(async () => {
    const { state, authUrl } = await call('auth.googleSignIn.status');
    expect(state).toBe('pending');
    return authUrl!;
  }, 60_000);
}
