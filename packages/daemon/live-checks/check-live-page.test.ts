import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { startWorld } from '#test/world/world.ts';
import { checkLivePage } from './check-live-page.ts';

const HOME = 'https://tidewell.example/';

test('what fails to load on a page is named, short and without what may be secret', async () => {
  const { internet, service } = await startWorld({ dueTasks: [] });
  let assets: string[] = [];
  internet.host('tidewell.example', ({ url }) => {
    if (url.includes('/gone/')) return new Response('', { status: 404 });
    const html = assets.map((src) => `<img src='${src}'>`).join('');
    return new Response(html, { headers: { 'content-type': 'text/html' } });
  });
  const found: (string | undefined)[] = [];
  for (assets of [
    ['/a.png'],
    ['/gone/menu.js?key=s3cret', '/a.png'],
    ['https://me:s3cret@cdn.example/b.css'],
    [`/gone/${'deep/'.repeat(400)}ä "b".png`],
    ['/gone/1', '/gone/2', '/gone/3', '/gone/4', '/gone/5'],
  ]) {
    const { checks } = await checkLivePage(service.context, {
      url: HOME,
      siteUrl: HOME,
      mayBeHidden: false,
      mayLeadOn: false,
    });
    found.push(checks.find(({ name }) => name === 'deadAssetsOk')?.detail);
  }
  expect(found).toEqual([
    '0 of 1 failed',
    '1 of 2 failed: /gone/menu.js (HTTP 404)',
    '1 of 1 failed: cdn.example/b.css (no answer)',
    `1 of 1 failed: …e${'ep/de'.repeat(7)}ep/%C3%A4%20%22b%22.png (HTTP 404)`,
    '5 of 5 failed: /gone/1 (HTTP 404), /gone/2 (HTTP 404), /gone/3 (HTTP 404), 2 more',
  ]);
});

test('a page may give way to another of its site where the order is about that, though not to the home page', async () => {
  const { internet, service } = await startWorld({ dueTasks: [] });
  const to: Record<string, string> = {
    '/same': 'https://www.tidewell.example/same/',
    '/drains-2': '/drains',
    '/home': '/?from=home',
    '/away': 'https://other.example/drains',
  };
  internet.host('tidewell.example', ({ url }) => {
    const location = to[new URL(url).pathname];
    return new Response('', location ? { status: 301, headers: { location } } : {});
  });
  for (const host of ['www.tidewell.example', 'other.example']) internet.host(host, () => new Response(''));
  const passes = async (path: string, mayLeadOn: boolean) => {
    const page = { url: `https://tidewell.example${path}`, siteUrl: HOME, mayBeHidden: false, mayLeadOn };
    const { checks } = await checkLivePage(service.context, page);
    return checks.find(({ name }) => name === 'finalUrl')!.passed;
  };
  for (const [path, isStrictlyRight, isRight] of [
    ['/same', true, true],
    ['/drains-2', false, true],
    ['/home', false, false],
    ['/away', false, false],
  ] as const) {
    expect([await passes(path, false), await passes(path, true)], path).toEqual([isStrictlyRight, isRight]);
  }
});

test('a file for programs has nothing else of what a page has, but has to answer at its own address', async () => {
  const { internet, service } = await startWorld({ dueTasks: [] });
  const text = { headers: { 'content-type': 'text/plain' } };
  internet.host('tidewell.example', ({ url }) => {
    const { pathname } = new URL(url);
    if (pathname === '/old.xml') return Response.redirect(HOME, 301);
    return new Response('User-agent: *\nDisallow: /', {
      ...text,
      status: pathname === '/gone.txt' ? 404 : 200,
    });
  });
  const failed = async (path: string) => {
    const page = { url: new URL(path, HOME).href, siteUrl: HOME, mayBeHidden: false, mayLeadOn: false };
    const { passed, checks } = await checkLivePage(service.context, page);
    const names = checks.filter((check) => !check.passed).map(({ name }) => name);
    expect(passed).toBe(names.length === 0);
    return names;
  };
  expect(await failed('/robots.txt')).toEqual([]);
  expect(await failed('/SiteMap.XML?page=2')).toEqual([]);
  expect(await failed('/gone.txt')).toEqual(['httpStatusOk']);
  expect(await failed('/old.xml')).toEqual(['finalUrl']);
  expect(await failed('/xml')).toContain('h1Present');
});

const URLSET = '<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9"><url><loc>/</loc></url></urlset>';
test('of a file is told whether it came, or nothing or a web page in its place', async () => {
  const { internet, service } = await startWorld({ dueTasks: [] });
  const answers: [what: string, path: string, body: string | Buffer, hasCome: boolean][] = [
    [
      'a sitemap with a stylesheet',
      'sitemap.xml',
      `<?xml version="1.0"?><?xml-stylesheet href="a"?>${URLSET}`,
      true,
    ],
    ['a list of sitemaps behind a comment', 'sitemap.xml', '\uFEFF<!-- <html> -->\n<sitemapindex/>', true],
    ['a sitemap that is still packed', 'sitemap.xml', gzipSync(URLSET), true],
    ['a comment alone', 'robots.txt', '# <html> is not for us', true],
    ['a text about a business', 'llms.txt', '# Tidewell Plumbing\n\n> Plumbers in Geelong', true],
    ['no rules', 'robots.txt', '', true],
    ['nobody who may sell adverts', 'ads.txt', '\uFEFF\n', true],
    ['nothing', 'llms.txt', '', false],
    ['blanks and a mark', 'sitemap.xml', '\uFEFF \r\n', false],
    ['the home page', 'robots.txt', '<!DOCTYPE html><title>Tidewell</title>', false],
    [
      'a page as older sites begin it',
      'sitemap.xml',
      '\uFEFF\n<?xml version="1.0"?>\n<!DOCTYPE  HTML PUBLIC "a">',
      false,
    ],
    [
      'a page in UTF-16 behind comments',
      'llms.txt',
      Buffer.from('\uFEFF<!-- a\n --><!---->\n<html lang="en">', 'utf16le'),
      false,
    ],
    ['a page that leads on by a script', 'sitemap.xml', '<script>location = "/"</script>', false],
    ['a heading that says so', 'robots.txt', '<h1>Not Found</h1>', false],
    [
      'an error of PHP before the sitemap',
      'sitemap.xml',
      `<br />\n<b>Warning</b>: in line 9\n${URLSET}`,
      false,
    ],
  ];
  for (const [what, path, body, hasCome] of answers) {
    for (const type of ['text/html', 'text/plain', 'application/xml']) {
      internet.host('tidewell.example', () => new Response(body, { headers: { 'content-type': type } }));
      const page = { url: HOME + path, siteUrl: HOME, mayBeHidden: false, mayLeadOn: false };
      const { passed, checks } = await checkLivePage(service.context, page);
      const failed = checks.filter((check) => !check.passed).map(({ name }) => name);
      expect
        .soft({ passed, failed }, `${what} as ${type}`)
        .toEqual({ passed: hasCome, failed: hasCome ? [] : ['fetch'] });
    }
  }
});
