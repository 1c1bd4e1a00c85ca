import { expect, test } from 'vitest';
import { readLivePage } from './read-live-page.ts';

const withData = (data: string) =>
  readLivePage(`<script type="application/ld+json">${data}</script>`, 'https://a.example/');

test('structured data is read however deep it goes', () => {
  const deep = `${'['.repeat(100_000)}{"@type": ["Menu", "Thing"]}${']'.repeat(100_000)}`;
  expect(withData(deep)).toMatchObject({ jsonLdTypes: ['Menu', 'Thing'], isDataSound: true });
  expect(withData('{"@type": "Menu"')).toMatchObject({ jsonLdTypes: [], isDataSound: false });
});
