import { readFileSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { pretendPlatform } from '#test/support/pretend.ts';
import { AppError } from './app-error.ts';
import { toPlainAppError } from './plain-app-error.ts';

function thrownBy(fn: () => unknown): unknown {
  try {
    fn();
  } catch (error) {
    return error;
  }
  throw new Error('Nothing was thrown.');
}

function sqlite(message: string, errcode?: number): Error {
  return Object.assign(new Error(message), { code: 'ERR_SQLITE_ERROR', errcode });
}

test("a database's own refusals become sentences about the data", () => {
  const db = new DatabaseSync(':memory:');
  db.exec(`
    CREATE TABLE sites (site_uid TEXT, slug TEXT UNIQUE, domain TEXT NOT NULL, UNIQUE (site_uid, domain));
    CREATE TABLE jobs (kind TEXT CHECK (kind <> ''), site_uid TEXT);
    CREATE UNIQUE INDEX one_job ON jobs (kind, coalesce(site_uid, ''));
    INSERT INTO sites VALUES ('1', 'roofing', 'a.au');
    INSERT INTO jobs VALUES ('run', NULL)`);
  for (const [sql, expected] of [
    [
      `INSERT INTO sites VALUES ('2', 'roofing', 'b.au')`,
      {
        code: 'conflict',
        message: 'A site with that short name (slug) already exists.',
        details: { fields: ['slug'] },
        next: 'Choose a different slug, or open the existing site.',
      },
    ],
    [
      `INSERT INTO sites VALUES ('1', 'tiling', 'a.au')`,
      {
        code: 'conflict',
        message: 'Something with that site uid and domain already exists.',
        details: { fields: ['site uid', 'domain'] },
      },
    ],
    [
      `INSERT INTO sites VALUES ('3', 'tiling', NULL)`,
      { code: 'invalid_input', message: 'A value is required: domain.', details: { fields: ['domain'] } },
    ],
    [
      `INSERT INTO jobs VALUES ('run', NULL)`,
      { code: 'conflict', message: 'That already exists.', details: {} },
    ],
    [
      `INSERT INTO jobs VALUES ('', NULL)`,
      { code: 'invalid_input', message: 'A value is outside what is allowed.' },
    ],
    ['SELECT * FROM nothing', { code: 'internal', message: 'The workspace database refused the request.' }],
    [`SELECT '{' ->> 'a'`, { code: 'internal', message: 'The workspace database refused the request.' }],
  ] as const) {
    expect(toPlainAppError(thrownBy(() => db.exec(sql)))).toMatchObject(expected);
  }
  db.close();
});

test.each([
  [sqlite('gone wrong', 5), 'busy', 'The workspace database is busy with another operation.'],
  [sqlite('gone wrong', 5 + 256), 'busy', 'The workspace database is busy with another operation.'],
  [sqlite('disk I/O error', 4874), 'storage_unavailable', 'The drive holding the workspace is full.'],
  [sqlite('gone wrong', 19), 'internal', 'The workspace database refused the request.'],
  [sqlite('database disk image is malformed'), 'storage_unavailable', 'A workspace database is damaged.'],
  [
    thrownBy(() => readFileSync('/nowhere/sqlite_files/control.db')),
    'not_found',
    'A file or folder it needs was not found (control.db).',
  ],
  [{ code: 'EROFS', path: '/x/y' }, 'storage_unavailable', 'The drive is read-only.'],
  [{ code: 'ELOOP', path: '/x/y' }, 'invalid_input', 'y is a link that is not followed.'],
  [{ code: 'EMFILE' }, 'busy', 'Too many files are open at once.'],
  [Object.assign(new Error('No.'), { code: 'toString' }), 'internal', 'No.'],
  [new Error('The report is empty.\n    at build (/app/report.ts:1:2)'), 'internal', 'The report is empty.'],
  [new Error('at build (/app/report.ts:1:2)'), 'internal', 'Something went wrong inside the daemon.'],
  ['Plain words.', 'internal', 'Plain words.'],
  [undefined, 'internal', 'Something went wrong inside the daemon.'],
])('%o becomes "%s"', (thrown, code, message) => {
  expect(toPlainAppError(thrown)).toMatchObject({ code, message, next: expect.any(String) });
});

test('an error in plain words stays the very same', () => {
  const error = new AppError('conflict', 'That name is taken.', { fields: ['name'] });
  expect(toPlainAppError(error)).toBe(error);
});

test.each([
  [
    new AppError('invalid_input', 'UNIQUE constraint failed: sites.slug'),
    'A site with that short name (slug) already exists.',
    'Choose a different slug, or open the existing site.',
  ],
  [
    new AppError('internal', 'ENOENT: no such file', {}, 'Choose a folder.'),
    'Something went wrong while doing that.',
    'Choose a folder.',
  ],
  [
    new AppError('internal', 'ENOENT: no such file', {}, ''),
    'Something went wrong while doing that.',
    'Try again. If it keeps happening, run `drumel doctor`.',
  ],
  [
    new AppError('internal', 'The run stopped.\n    at run (/app/run.ts:1:2)', {}, 'See SQLITE_BUSY.'),
    'The run stopped.',
    'Try again. If it keeps happening, run `drumel doctor`.',
  ],
])('raw words inside %o are replaced, its code stays', (error, message, next) => {
  expect(toPlainAppError(error)).toMatchObject({ code: error.code, message, next });
});

test('details that hold raw text at any depth are left out whole', () => {
  const details = { store: 'dfs', problems: [{ text: 'SQLITE_CORRUPT' }], check: 'open' };
  const plain = toPlainAppError(new AppError('storage_unavailable', 'It is damaged.', details));
  expect(plain.details).toEqual({ store: 'dfs', check: 'open' });
  expect('next' in plain).toBe(false);
});

test("what a Mac refuses may be up to more than a folder's permissions", () => {
  pretendPlatform('darwin');
  const nextStep = (code: string) => toPlainAppError({ code, path: '/Users/kim/Documents/backups' }).next;
  expect(nextStep('EACCES')).toBe('Check the folder permissions and try again.');
  expect(nextStep('EPERM')).toBe(
    `${nextStep('EACCES')} On a Mac, also look in System Settings › Privacy & Security.`,
  );
});
