import { expect, test } from 'vitest';
import { outsideScope } from './scope.ts';

const file = (path: string, mode = '100644', linksTo: string | null = null) => ({ path, mode, linksTo });

test.each([
  [['src/content/'], ['src/content/a/b.md', 'src/content'], ['src/contents/a.md', 'src/a.md']],
  [['src/content'], ['src/content/a.md'], ['src/content.md']],
  [['./'], ['a.md', 'src/a.md'], []],
  [['.'], ['a.md', '.github/a.yml'], []],
  [
    ['.\\src\\pages\\*.md', 'src/./b'],
    ['src/pages/a.md', 'src/b/c'],
    ['src/pages/a/b.md', 'src/a.md'],
  ],
  [['../src'], [], ['src/a.md']],
  [['src/*.md'], ['src/a.md', 'src/.b.md'], ['src/a/b.md', 'src/a.mdx']],
  [['src/pages/**'], ['src/pages/a.astro', 'src/pages/a/b/c.astro'], ['src/page/a.astro']],
  [['src/**/*-menu*/**'], ['src/a/my-menu-2/b/c.md', 'src/a-menu/*.md'], ['src/menu/a.md', 'src/a-menu']],
  [['src/caf\u00E9/'], ['src/cafe\u0301/a.md'], ['src/cafe/a.md']],
  [['src/**/index.html'], ['src/index.html', 'src/a/b/index.html'], ['index.html', 'src/a/xindex.html']],
  [['/src/pages/[slug].astro'], ['src/pages/[slug].astro'], ['src/pages/s.astro']],
  [
    ['./src/(shop)/*', 'a+b.txt'],
    ['src/(shop)/x.tsx', 'a+b.txt'],
    ['src/shop/x.tsx', 'aab.txt'],
  ],
])('%j allows %j and not %j', (globs, inside, outside) => {
  expect(
    outsideScope(
      globs,
      [...inside, ...outside].map((path) => file(path)),
    ),
  ).toEqual(outside);
});

test('a link or another repository can’t lead out of the scope', () => {
  const files = [
    file('src/content/a', '120000', '../content/b'),
    file('src/content/out', '120000', '../../.env'),
    file('src/content/abroad', '120000', '/etc/passwd'),
    file('src/content/theme', '160000'),
  ];
  const outside = ['src/content/out', 'src/content/abroad', 'src/content/theme'];
  expect(outsideScope(['src/content/'], files)).toEqual(outside);
  const whole = [...files, file('up', '120000', '../other'), file('..a', '120000', '..b')];
  expect(outsideScope(null, whole)).toEqual(['src/content/abroad', 'up']);
  expect(outsideScope(['**'], whole)).toEqual(['src/content/abroad', 'src/content/theme', 'up']);
});

test.each([
  // Where "b" is a link to the site's folder, this leads to what lies beside that.
  ['b/../x', false],
  ['./b/..', false],
  ['..\\..\\x', false],
  ['C:x', false],
  ['.././/../public/c:d..e/...', true],
  ['../content', true],
])('a link to %j stays where it seems to lead: %j', (linksTo, stays) => {
  expect(outsideScope(null, [file('src/content/a', '120000', linksTo)])).toHaveLength(stays ? 0 : 1);
});

test('no pattern takes long to rule out a path, whatever the agent has called it', () => {
  expect(outsideScope(['**/'.repeat(60)], [file('a/'.repeat(200))])).toEqual([]);
  const path = `src/${'services/'.repeat(10_000)}x`;
  expect(outsideScope(['src/**/services/**/*s*/*.astro'], [file(path)])).toEqual([path]);
});
