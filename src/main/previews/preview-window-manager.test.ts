import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { testSettings } from '#shell/testing/test-window.ts';
import type { ShellWindow } from '#shell/window/shell-window.ts';
import { PreviewWindowManager } from './preview-window-manager.ts';

/** A site on this computer, and what it was asked for. */
async function serve(html: string) {
  const asked: string[] = [];
  const server = createServer(({ url }, response) => {
    asked.push(url!);
    response.setHeader('Cache-Control', 'max-age=600').setHeader('Content-Type', 'text/html').end(html);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  onTestFinished(() => server.closeAllConnections());
  await once(server, 'listening');
  return { asked, port: (server.address() as AddressInfo).port };
}

test('a preview shows its server until it is closed', async () => {
  const { asked, port } = await serve('<title>Prices</title>');

  const previews = new PreviewWindowManager(testSettings(), (window) => {
    onTestFinished(() => window.close());
  });
  await expect(previews.open({ url: `http://localhost:${port}/` })).rejects.toThrow('strictly to 127.0.0.1');
  const entry = await previews.open({ url: `http://127.0.0.1:${port}/prices`, label: ' ' });
  const label = `Isolated Preview (http://127.0.0.1:${port})`;
  expect(entry).toMatchObject({ port, label, partition: `preview-${entry.previewId}` });
  expect(previews.list()).toEqual([entry]);
  await expect.poll(() => asked).toContain('/prices');

  expect(await previews.close(entry.previewId)).toBe(true);
  expect(previews.list()).toEqual([]);
  expect(await previews.close(entry.previewId)).toBe(false);
});

test.each(['', '/opened', 'data:text/html,Opened'])(
  'a preview goes on after its page has opened a window on “%s”, which shows and reaches nothing',
  async (address) => {
    const { asked, port } = await serve('<title>Prices</title>');
    const opened = Promise.withResolvers<ShellWindow>();
    const previews = new PreviewWindowManager(testSettings(), opened.resolve);
    onTestFinished(() => previews.disposeAll());
    await previews.open({ url: `http://127.0.0.1:${port}/` });
    const window = await opened.promise;
    await once(window, 'loaded');
    const openAnother = (address: string) => {
      const page = globalThis as unknown as {
        open(address: string): { alert(text: string): void; document: { write(html: string): void } };
      };
      const opened = page.open(address);
      opened.document.write('<img src="/written">');
      opened.alert('Opened');
      return fetch('/later');
    };
    // Nobody waits for it: a page that stands still never answers.
    window.run(openAnother, address).catch(() => {});
    await expect.poll(() => asked, { timeout: 30_000 }).toContain('/later');
    expect(asked.filter((url) => ['/opened', '/written'].includes(url))).toEqual([]);
  },
);

test('a preview leaves nothing on disk, and takes the process that serves it along', async () => {
  const secret = 'unpublished-price-list';
  const { asked, port } = await serve(`<script>
    localStorage.setItem('draft', '${secret}');
    document.cookie = 'draft=${secret}; max-age=600';
    fetch('/prices').then(() => fetch('/prices')).then(() => setTimeout(() => fetch('/done'), 6000));
  </script>`);
  const settings = testSettings();
  const previews = new PreviewWindowManager(settings, (window) => {
    onTestFinished(() => window.close());
  });
  const ownedChild = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  onTestFinished(() => void ownedChild.kill('SIGKILL'));
  const ended = once(ownedChild, 'exit');
  await previews.open({ url: `http://127.0.0.1:${port}/` }, { ownedChild });
  // The browser writes storage down after some seconds.
  await expect.poll(() => asked).toContain('/done');
  expect(asked.filter((url) => url === '/prices')).toHaveLength(2);
  const files = readdirSync(settings.folder, { recursive: true, withFileTypes: true }).filter((file) =>
    file.isFile(),
  );
  expect(files.length).toBeGreaterThan(0);
  const telling = files.filter(({ parentPath, name }) =>
    readFileSync(join(parentPath, name)).includes(secret),
  );
  expect(telling.map(({ name }) => name)).toEqual([]);

  previews.disposeAll();
  expect(previews.list()).toEqual([]);
  expect(await ended).toEqual([null, 'SIGTERM']);
});
