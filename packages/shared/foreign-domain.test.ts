import { expect, test } from 'vitest';
import { hasForeignDomain } from './foreign-domain.ts';

test.each([
  ['https://www.hillcrestplumbing.co.nz', true],
  ['https://fern.ie/', true],
  ['https://fern.com.au', false],
  ['https://fern.com', false],
  ['https://fern.io', false],
  ['http://127.0.0.1:8080', false],
])('%s is another country’s: %s', (url, isForeign) => {
  expect(hasForeignDomain({ url })).toBe(isForeign);
});
