/*
 * Checks which files count as a page and under which path, for sites of several frameworks and for
 * a plain one, with null where no path can be told.
 */
import { expect, test } from 'vitest';
import { pageFinder } from './page-finder.ts';

test.each([
  ['next', 'app/(shop)/pricing/page.tsx', '/pricing'],
  ['next', 'src/app/page.tsx', '/'],
  ['next', 'app/blog/[slug]/page.tsx', null],
  ['next', 'app/pricing/layout.tsx', null],
  ['next', 'pages/services/index.jsx', '/services'],
  ['next', 'pages/api/contact.ts', null],
  ['next', 'pages/_app.tsx', null],
  ['astro', 'src/pages/about.md', '/about'],
  ['astro', 'src/pages/rss.xml.ts', null],
  ['@sveltejs/kit', 'src/routes/areas/perth/+page.svelte', '/areas/perth'],
  // Any folder may be called so.
  ['react', 'src/pages/Pricing.tsx', null],
  [null, 'index.html', '/'],
  [null, 'services/hot-water/index.html', '/services/hot-water'],
  [null, '_drafts/index.html', null],
  [null, 'services.html', null],
])('with %s, %s is the page %s', (framework, file, page) => {
  // A null framework leaves packageJson null, and only then does the index.html at the top make
  // the site a plain one.
  const packageJson = framework && JSON.stringify({ dependencies: { [framework]: '1' } });
  expect(pageFinder({ topLevel: ['index.html'], packageJson })(file)).toBe(page);
});
