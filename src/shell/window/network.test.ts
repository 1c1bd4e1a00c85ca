import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { openTestWindow } from '../testing/test-window.ts';

/** Every way out that a page has, tried without a policy of the page's own to stop it. */
const ATTEMPTS = `async (host) => {
  const to = (path) => 'http://' + host + '/' + path;
  const link = (rel, extra = '') => '<link rel="' + rel + '" href="' + to(rel) + '" ' + extra + '>';
  document.body.insertAdjacentHTML('beforeend',
    '<img src="' + to('image') + '"><iframe src="' + to('frame') + '"></iframe><video src="' + to('video') + '"></video>' +
    link('preconnect') + link('prefetch') + link('stylesheet') + link('preload', 'as=font') + link('icon') +
    '<form action="' + to('form') + '" method=post></form><a href="' + to('link') + '" ping="' + to('ping') + '">x</a>');
  const rules = document.createElement('script');
  rules.type = 'speculationrules';
  rules.textContent = JSON.stringify({ prefetch: [{ source: 'list', urls: [to('speculation')] }] });
  document.head.append(rules);
  navigator.sendBeacon(to('beacon'), 'x');
  fetch(to('fetch'), { mode: 'no-cors' }).catch(() => {});
  new WebSocket('ws://' + host + '/socket');
  new EventSource(to('events'));
  new Worker(URL.createObjectURL(new Blob(['fetch("' + to('worker') + '", { mode: "no-cors" })'])));
  const peer = new RTCPeerConnection({
    iceServers: [{ urls: 'turn:' + host + '?transport=tcp', username: 'a', credential: 'b' }],
  });
  peer.createDataChannel('x');
  await peer.setLocalDescription(await peer.createOffer());
  window.open(to('open'));
  // Only once this is answered: a page that leaves may take its answer along.
  setTimeout(() => {
    document.forms[0].submit();
    document.querySelector('a').click();
    location.href = to('location');
  }, 100);
}`;

/** A local server, and everything that reached it. */
async function listen(): Promise<{ host: string; hits: string[] }> {
  const hits: string[] = [];
  const server = createServer((request, response) => {
    hits.push(request.url!);
    response.setHeader('Content-Type', 'text/html').end('<title>Local</title>');
  });
  server.on('connection', () => hits.push('connection'));
  server.on('upgrade', (request, socket) => {
    hits.push(request.url!);
    socket.destroy();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => server.closeAllConnections());
  onTestFinished(() => void server.close());
  return { host: `127.0.0.1:${(server.address() as AddressInfo).port}`, hits };
}

test('a page reaches no network', async () => {
  const { host, hits } = await listen();
  const { page } = await openTestWindow('<title>Out</title>');
  await page.evaluate(`(${ATTEMPTS})(${JSON.stringify(host)})`);
  await page.waitForTimeout(500);
  expect(hits).toEqual([]);
});

test('a page of a local server reaches that server only', async () => {
  const [own, other] = [await listen(), await listen()];
  const { page } = await openTestWindow('', {
    address: `http://${own.host}/`,
    source: { allows: (address) => new URL(address).host === own.host },
    passing: true,
  });
  for (const { host } of [other, own]) await page.evaluate(`(${ATTEMPTS})(${JSON.stringify(host)})`);
  await expect
    .poll(() => own.hits)
    .toEqual(expect.arrayContaining(['/fetch', '/socket', '/worker', '/location']));
  expect(own.hits).not.toContain('/open');
  expect(other.hits).toEqual([]);
});
