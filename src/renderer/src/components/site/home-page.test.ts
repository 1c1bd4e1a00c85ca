import { expect, test } from 'vitest';
import { homePage } from './home-page.ts';

test.each<[string, string, string, string]>([
  [' www.Acme.com.au/areas?utm_source=a#top ', 'Acme', 'acme.com.au', 'https://www.acme.com.au'],
  [
    'http://joes-plumbing.example.:8080/x',
    'Joes Plumbing',
    'joes-plumbing.example',
    'http://joes-plumbing.example.:8080',
  ],
  ['https://www.bücher.example/neu', 'Bücher', 'xn--bcher-kva.example', 'https://www.xn--bcher-kva.example'],
  ['HTTPS://acme.example:443', 'Acme', 'acme.example', 'https://acme.example'],
])('%s is a page of "%s"', (text, name, domain, url) => {
  expect(homePage(text)).toEqual({ name, domain, url });
});

test.each([
  '',
  'joes plumbing.example',
  'acme.example\\a',
  'me:secret@acme.example',
  'ftp://acme.example',
  'localhost:3000',
  'http://[::1]/',
  '-acme.example',
  `${'a'.repeat(64)}.example`,
  `${'a.'.repeat(130)}example`,
])('%s is no public web address', (text) => {
  expect(homePage(text)).toBeNull();
});
