import { expect, test } from 'vitest';
import { citedAddresses } from './cited-addresses.ts';

test.each([
  ['https://a.example/x,y\r\n\n , b.example ,', ['https://a.example/x,y', 'b.example']],
  ['https://a.example,,HTTP://b.example, c.example', ['https://a.example', 'HTTP://b.example', 'c.example']],
  [' \n', []],
])('%j is read as the addresses in it', (text, addresses) => {
  expect(citedAddresses(text)).toEqual(addresses);
});
