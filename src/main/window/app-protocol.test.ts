/*
 * Requests run through serveAppProtocol against real files in a temporary folder, and each answer
 * is reduced to its status, content type and body text. Before each test a small renderer folder
 * is written, with one more file beside it that no address may reach. The helper also checks the
 * fixed security headers, so refusals and icons are held to them just as the page is. Icons come
 * from a stub, so no service is needed.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { type AppProtocolSources, serveAppProtocol } from './app-protocol.ts';

const PAGE = '<!doctype html>';
let rendererRoot: string;

beforeEach(() => {
  const folder = temporaryFolder();
  rendererRoot = join(folder, 'renderer');
  mkdirSync(join(rendererRoot, 'assets'), { recursive: true });
  // This sits beside the renderer folder, so %2e%2e%2fsecret.txt decodes to ../secret.txt and
  // names a file that exists. The 403 therefore comes from the path check and not from a missing
  // file.
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  writeFileSync(join(rendererRoot, 'index.html'), PAGE);
  writeFileSync(join(rendererRoot, 'assets/app.js'), 'run()');
});

async function get(address: string, icon: Awaited<ReturnType<AppProtocolSources['fetchFavicon']>> = null) {
  const { status, headers, body } = await serveAppProtocol(address, {
    rendererRoot,
    fetchFavicon: async () => icon,
  });
  expect(headers).toMatchObject({
    'Content-Security-Policy': expect.stringContaining("connect-src 'none'"),
    'X-Content-Type-Options': 'nosniff',
    'Cache-Control': 'no-store',
  });
  return [status, headers['Content-Type'], String(body)];
}

const html = [200, 'text/html; charset=utf-8', PAGE];
const refused = (status: number, text: string) => [status, 'text/plain; charset=utf-8', text];

// A folder or a path without an extension gets the page, while a missing file with an extension is
// a 404. The %zz case can't be decoded at all, and 81 characters are one more than an identifier
// may have.
test.each([
  ['app://drumel/', html],
  ['app://drumel/assets', html],
  ['app://drumel/inbox?x=1', html],
  ['app://drumel/assets/app.js?v=2', [200, 'text/javascript; charset=utf-8', 'run()']],
  ['app://drumel/assets/gone.js', refused(404, 'Not Found')],
  ['app://drumel/..%2fsecret.txt', refused(403, 'Forbidden')],
  ['app://drumel/%2e%2e%2fsecret.txt', refused(403, 'Forbidden')],
  ['app://drumel/a%00.js', refused(403, 'Forbidden')],
  ['app://drumel/%zz', refused(403, 'Forbidden')],
  ['app://other/', refused(403, 'Forbidden')],
  ['https://drumel/', refused(403, 'Forbidden')],
  ['drumel', refused(400, 'Bad Request')],
  [`app://drumel/media/favicon/${'a'.repeat(81)}`, refused(400, 'Invalid site identifier')],
  ['app://drumel/media/favicon/a%2Fb', refused(400, 'Invalid site identifier')],
])('%s', async (address, expected) => {
  expect(await get(address)).toEqual(expected);
});

const ICON = 'app://drumel/media/favicon/site-1';
const icon = (contentType: string, bytes = Buffer.from('icon')) => ({ contentType, bytes });

test("a site's icon is passed on when it can't hold a script, and has a stand-in otherwise", async () => {
  expect(await get(ICON, icon('Image/PNG; q=1'))).toEqual([200, 'image/png', 'icon']);
  for (const unusable of [null, icon('image/svg+xml'), icon('image/png', Buffer.alloc(0))]) {
    expect(await get(ICON, unusable)).toEqual([200, 'image/svg+xml', expect.stringMatching(/^<svg /)]);
    expect(await get(`${ICON}?fallback=none`, unusable)).toEqual([204, 'image/png', '']);
  }
});
