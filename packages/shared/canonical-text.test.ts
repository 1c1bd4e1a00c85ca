/*
 * Holds domains and keywords to one spelling each, and the domain clean-up to a time limit on
 * hostile input.
 */
import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { normalizeDomain, normalizeKeyword } from './canonical-text.ts';

// A blank makes "exa mple.com" unreadable as a URL, so the text before the first slash is used
// instead.
test.each([
  ['HTTPS://WWW.Example.com.au.:8443/path?q#x', 'example.com.au'],
  [' www.example.com.au ', 'example.com.au'],
  ['example.com.au.', 'example.com.au'],
  ['www.www.example.com.au', 'www.example.com.au'],
  ['owner:secret@example.com.au', 'example.com.au'],
  ['Bücher.example', 'xn--bcher-kva.example'],
  ['www.exa mple.com./a', 'exa mple.com'],
  ['  ', ''],
  [null, ''],
])('%s is the domain "%s"', (value, domain) => {
  expect(normalizeDomain(value)).toBe(domain);
});

// The "!" keeps the dots from ending the text: a pattern that tried again from each dot would take
// quadratic time.
test('a long row of dots, as a stranger may send one, holds nobody up', async () => {
  expect(await processorTime(() => normalizeDomain(`${'.'.repeat(100_000)}!`))).toBeLessThan(2000);
});

test('a keyword has one spelling', () => {
  expect(normalizeKeyword('\u00a0Roof \t  Repairs\n')).toBe('roof repairs');
});
