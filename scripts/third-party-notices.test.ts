import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { buildApplication, buildCli } from './build.ts';
import { collectNotices, noticesAsMarkdown } from './third-party-notices.ts';

test('everything bundled, the runtime, the font and the bundled data are named with their licences', async () => {
  const notices = collectNotices();
  const named = notices.packages.map(({ name }) => name);
  const versions = notices.packages.map(({ name, version }) => `${name} ${version}`);
  expect(versions).toEqual([...new Set(versions)]);
  const programs = await Promise.all([buildCli(), buildApplication()]);
  const sources = programs.flatMap((entry) =>
    Object.keys(JSON.parse(readFileSync(join(dirname(entry), 'files.json'), 'utf8'))),
  );
  const bundled = sources.flatMap((path) => /.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(path)?.[1] ?? []);
  expect(bundled).toContain('zod');
  expect(named).toEqual(
    expect.arrayContaining([...bundled, 'react', 'react-dom', '@fontsource-variable/inter']),
  );

  const unlicensed = [...notices.runtime, ...notices.packages].filter(({ license }) => !license);
  expect(unlicensed).toEqual([]);
  const text = noticesAsMarkdown(notices);
  expect(text).toContain('CC BY-SA 4.0');
  expect(text).toContain(
    '© Commonwealth of Australia (Australian Bureau of Statistics), licensed under CC BY 4.0',
  );
  expect(text).toContain('GeoNames (https://www.geonames.org/), licensed under CC BY 4.0');
  expect(text).toContain('SIL OPEN FONT LICENSE');
  expect(text).toContain('Node.js is licensed for use as follows');
});
