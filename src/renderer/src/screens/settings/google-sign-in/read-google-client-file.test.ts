import { expect, test } from 'vitest';
import { readGoogleClientFile } from './read-google-client-file.ts';

const KEY = {
  client_id: '123456789012-abcdefghijklmnop.apps.googleusercontent.com',
  client_secret: 'GOCSPX-clientsecret0123456789',
};
const read = (text: string) => readGoogleClientFile(new File([text], 'client.json'));

test('a client file is taken as Google gives it out, up to its largest size', async () => {
  const text = JSON.stringify({ installed: { ...KEY, project_id: 'reports' } });
  const client = { ok: true, id: KEY.client_id, secret: KEY.client_secret };
  expect(await read(text.padEnd(65_536))).toEqual(client);
  expect(await read(text.padEnd(65_537))).toMatchObject({ message: expect.stringContaining('too large') });
});

test.each([
  ['a web client', { web: KEY }],
  ['a second client', { installed: KEY, web: KEY }],
  ['an id of another form', { installed: { ...KEY, client_id: `${KEY.client_id}.example` } }],
  ['a secret with a line break', { installed: { ...KEY, client_secret: `${KEY.client_secret}\n` } }],
  ['no JSON', undefined],
])('a file with %s is refused', async (_what, content) => {
  expect(await read(String(JSON.stringify(content)))).toMatchObject({
    ok: false,
    message: expect.stringMatching(/^Choose the Desktop app JSON/),
  });
});
