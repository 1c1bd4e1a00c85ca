/*
 * Pins down what may surround a pasted address: commas within and between addresses, list marks,
 * link titles that hold commas themselves, and blank input.
 */
import { expect, test } from 'vitest';
import { citedAddresses } from './cited-addresses.ts';

test.each([
  ['https://a.example/x,y\r\n\n , b.example ,', ['https://a.example/x,y', 'b.example']],
  ['https://a.example,,HTTP://b.example, c.example', ['https://a.example', 'HTTP://b.example', 'c.example']],
  [
    '[1] https://a.example\n[2]: b.example\n3. c.example\n- d.example',
    ['https://a.example', 'b.example', 'c.example', 'd.example'],
  ],
  [
    '[1]: https://a.example "Plumbers, Sydney"\n* [Plumbers, Perth](https://b.example/x_(y))',
    ['https://a.example', 'https://b.example/x_(y)'],
  ],
  [' \n', []],
])('%j is read as the addresses in it', (text, addresses) => {
  expect(citedAddresses(text)).toEqual(addresses);
});
