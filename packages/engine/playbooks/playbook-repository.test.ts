import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { PlaybookRepository } from './playbook-repository.ts';

const plain = { version: '1.0.0', kind: 'general' };

test('playbooks are read from their folder, with what their front matter says', () => {
  const folder = temporaryFolder();
  const playbooks = new PlaybookRepository(folder);
  expect(playbooks.list()).toEqual([]);
  for (const [name, text] of Object.entries({
    'page-refresh.md':
      '---\r\ntitle: "A page: refreshed"\r\nkind:\r\nscope: page\r\nversion: 2.1\r\n---\r\nText',
    'common.md': 'First line\n---\ntitle: no front matter\n---\n',
    'app-landing.md': "---\ntitle: 'App'\n: nothing\n---\n",
    'Common.md': '',
    'my_playbook.md': '',
    'notes.txt': '',
  })) {
    writeFileSync(join(folder, name), text);
  }
  mkdirSync(join(folder, 'folder.md'));

  expect(playbooks.list()).toEqual([
    { slug: 'common', title: 'common', ...plain, lineCount: 5 },
    { slug: 'app-landing', title: 'App', ...plain, lineCount: 5 },
    { slug: 'page-refresh', title: 'A page: refreshed', version: '2.1', kind: 'page', lineCount: 7 },
  ]);
  expect(playbooks.get('common')?.baseMarkdown).toMatch(/^First line/);
  expect(playbooks.get('../common')).toBeNull();
  expect(new PlaybookRepository(join(folder, 'gone')).list()).toEqual([]);
});

test('every kind of Work Order has its playbook', () => {
  const slugs = new PlaybookRepository(join(import.meta.dirname, '../../../playbooks'))
    .list()
    .map(({ slug }) => slug);
  expect(slugs).toEqual([
    'common',
    'app-landing',
    'consolidation-redirect',
    'editorial-commercial',
    'local-service',
    'local-suburb',
    'page-refresh',
    'technical-repair',
  ]);
});
