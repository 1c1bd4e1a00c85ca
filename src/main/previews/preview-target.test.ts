import { expect, test } from 'vitest';
import { isAllowedPreviewRequest, parsePreviewTargetUrl } from './preview-target.ts';

test.each([
  [' http://127.0.0.1:5173 ', 5173, 'http://127.0.0.1:5173/'],
  ['http://2130706433:1024/a?b', 1024, 'http://127.0.0.1:1024/a?b'],
  ['http://127.0.0.1:65535/', 65_535, 'http://127.0.0.1:65535/'],
])('%s can be previewed', (address, port, url) => {
  expect(parsePreviewTargetUrl(address)).toEqual({ origin: `http://127.0.0.1:${port}`, port, url });
});

test.each([
  ['the new page', 'invalid_input', 'valid'],
  ['http://127.0.0.1:65536/', 'invalid_input', 'valid'],
  ['https://localhost:5173/', 'forbidden', 'may only load'],
  ['http://localhost:5173/', 'forbidden', 'strictly to 127.0.0.1'],
  ['http://[::1]:5173/', 'forbidden', 'strictly to 127.0.0.1'],
  ['http://127.0.0.2:5173/', 'forbidden', 'strictly to 127.0.0.1'],
  ['http://owner@127.0.0.1:5173/', 'forbidden', 'credentials'],
  ['http://127.0.0.1/', 'invalid_input', 'non-privileged port'],
  ['http://127.0.0.1:80/', 'invalid_input', 'non-privileged port'],
  ['http://127.0.0.1:1023/', 'invalid_input', 'non-privileged port'],
])('%s can not', (address, code, words) => {
  expect(() => parsePreviewTargetUrl(address)).toThrow(
    expect.objectContaining({ code, message: expect.stringContaining(words) }),
  );
});

test.each([
  ['http://127.0.0.1:5173/app.js', true],
  ['ws://127.0.0.1:5173/', true],
  ['wss://127.0.0.1:5173/', false],
  ['https://127.0.0.1:5173/', false],
  ['http://127.0.0.1:43287/mcp', false],
  ['http://127.0.0.1/', false],
  ['http://a:b@127.0.0.1:5173/', false],
  ['http://example.com:5173/', false],
  ['file:///etc/passwd', false],
  ['', false],
])('whether a preview may ask for %s: %s', (address, isAllowed) => {
  expect(isAllowedPreviewRequest(address, 5173)).toBe(isAllowed);
});
