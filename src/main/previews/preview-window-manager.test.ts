import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { expectSoon, testSettings } from '#shell/testing/test-window.ts';
import { PreviewWindowManager } from './preview-window-manager.ts';

test('a preview shows its server until it is closed', async () => {
  const asked: string[] = [];
  const server = createServer(({ url }, response) => {
    asked.push(url!);
    response.setHeader('Content-Type', 'text/html').end('<title>Prices</title>');
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  onTestFinished(() => server.closeAllConnections());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;

  const previews = new PreviewWindowManager(testSettings(), (window) => {
    onTestFinished(() => window.close());
  });
  await expect(previews.open({ url: `http://localhost:${port}/` })).rejects.toThrow('strictly to 127.0.0.1');
  const entry = await previews.open({ url: `http://127.0.0.1:${port}/prices`, label: ' ' });
  const label = `Isolated Preview (http://127.0.0.1:${port})`;
  expect(entry).toMatchObject({ port, label, partition: `preview-${entry.previewId}` });
  expect(previews.list()).toEqual([entry]);
  await expectSoon(() => asked).toContain('/prices');

  expect(await previews.close(entry.previewId)).toBe(true);
  expect(previews.list()).toEqual([]);
  expect(await previews.close(entry.previewId)).toBe(false);
});
