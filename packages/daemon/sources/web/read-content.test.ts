import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { readContent } from './read-content.ts';

const ADDRESS = 'https://a.example/shop/';

test('a page is read as its visitors and crawlers read it', () => {
  const html = `<!doctype html><html><head><title>Caf&eacute;
      &amp; bar</title><meta name="Description" content=" Coffee "><meta name="Robots" content="noindex">
    <link rel="canonical" href="/shop"><style>p { color: red }</style>
    <script type="application/ld+json">{"name": "data"}</script></head>
    <body><svg><title>Logo</title></svg><noscript>Turn on scripts</noscript>
    <h1>Our <b>coffee</b></h1><h1>Second</h1><p>Open<br>daily
    <a href="menu#top">Menu</a><a href="menu">Again</a><a href="?add=1" rel="nofollow">Buy</a>
    <a href="mailto:us@a.example">Mail</a><a href="//b.example/">B</a>`;
  expect(readContent(html, ADDRESS)).toEqual({
    title: 'Café & bar',
    h1: 'Our coffee',
    hasH1: true,
    description: 'Coffee',
    canonical: 'https://a.example/shop',
    robots: [{ agent: 'robots', content: 'noindex' }],
    text: 'Our coffee Second Open daily Menu Again Buy Mail B',
    links: ['https://a.example/shop/menu', 'https://b.example/'],
    hasMoreLinks: false,
    hasScripts: false,
  });
});

test.each([
  ['<h1><a href="/"><img src="logo.png" alt="Coastal Roofing"></a></h1><h2>Perth</h2>', 'Coastal Roofing'],
  ['<h1><img src="logo.png" alt=""></h1><h1>Roof repairs</h1>', 'Roof repairs'],
  ['<h1><svg><title>Coastal</title></svg> roof repairs</h1>', 'Coastal roof repairs'],
  ['<h1>Roof <script>let a = 1;</script>repairs</h1>', 'Roof repairs'],
  ['<h1> </h1><img alt="A roof"><p>Roof repairs</p>', null],
])('the main heading of %s is %s', (html, h1) => {
  expect(readContent(html, ADDRESS).h1).toBe(h1);
});

test('a page made to take long is read at once', async () => {
  for (const piece of ['<noscript>', '<svg><title>', '<div><a href=x>', '<template></p>', '<h1><img>']) {
    const read = () => readContent(piece.repeat(2_000_000 / piece.length), ADDRESS);
    expect(await processorTime(read)).toBeLessThan(2_000);
  }
});

test('what is longer than an address can be leads nowhere', () => {
  const long = '?&'.repeat(100_000);
  const html = `<base href="${long}"><link rel="canonical" href="${long}"><a href="${long}">A</a><a href="b">B</a>`;
  expect(readContent(html, ADDRESS)).toMatchObject({ canonical: null, links: [`${ADDRESS}b`] });
});
