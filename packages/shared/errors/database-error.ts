import { CLI_NAME } from '../brand.ts';
import { AppError, type ErrorDetails } from './app-error.ts';

const DOCTOR = `If it keeps happening, run \`${CLI_NAME} doctor\`.`;

/** What a taken value means to a person, by table and column as the database names them. */
const UNIQUE_SUBJECTS = new Map<string, [message: string, next: string]>([
  [
    'agent_profile.name',
    [
      'An agent token with that name already exists (names stay taken after a token is revoked).',
      'Choose a different name for the new token.',
    ],
  ],
  [
    'sites.slug',
    [
      'A site with that short name (slug) already exists.',
      'Choose a different slug, or open the existing site.',
    ],
  ],
  [
    'sites.domain',
    ['A site with that domain already exists.', 'Open the existing site instead of adding it again.'],
  ],
  [
    'publish_targets.name',
    [
      'A publish target with that name already exists.',
      'Choose a different name, or edit the existing target.',
    ],
  ],
]);

interface Failure {
  text: RegExp;
  /** SQLite's result codes: extended ones, and primary ones that stand for all their extended forms. */
  results: number[];
  describe: (columns: string[]) => AppError;
}

/** The first that matches wins. */
const FAILURES: Failure[] = [
  {
    text: /(UNIQUE|PRIMARY KEY) constraint failed/i,
    results: [2067, 1555],
    describe: alreadyExists,
  },
  {
    text: /FOREIGN KEY constraint failed/i,
    results: [787],
    describe: always(
      'conflict',
      'It refers to something that no longer exists, or something else still depends on it.',
      'Refresh the list and try again.',
    ),
  },
  {
    text: /NOT NULL constraint failed/i,
    results: [1299],
    describe: (columns) => {
      const fields = columns.map(inWords);
      const message = fields.length
        ? `A value is required: ${fields.join(', ')}.`
        : 'A required value is missing.';
      return new AppError(
        'invalid_input',
        message,
        fieldsDetail(fields),
        'Fill in the missing value and try again.',
      );
    },
  },
  {
    text: /CHECK constraint failed/i,
    results: [275],
    describe: always(
      'invalid_input',
      'A value is outside what is allowed.',
      'Check the values and try again.',
    ),
  },
  {
    text: /database (table )?is locked|SQLITE_BUSY|SQLITE_LOCKED/i,
    results: [5, 6],
    describe: always(
      'busy',
      'The workspace database is busy with another operation.',
      'Try again in a moment.',
    ),
  },
  {
    text: /SQLITE_FULL|database or disk is full/i,
    // The second is for the small file of its own that SQLite keeps beside a database in use.
    results: [13, 4874],
    describe: always(
      'storage_unavailable',
      'The drive holding the workspace is full.',
      'Free up disk space and try again.',
    ),
  },
  {
    text: /readonly database|SQLITE_READONLY/i,
    results: [8],
    describe: always(
      'storage_unavailable',
      'The workspace database can only be read, not changed.',
      `Check the data folder's permissions. ${DOCTOR}`,
    ),
  },
  {
    // A query that reads broken JSON fails as well, on a sound database.
    text: /malformed(?! JSON)|not a database|SQLITE_CORRUPT|SQLITE_NOTADB/i,
    results: [11, 26],
    describe: always(
      'storage_unavailable',
      'A workspace database is damaged.',
      `Run \`${CLI_NAME} doctor\` to see which one and how to recover it.`,
    ),
  },
  {
    text: /SQLITE_IOERR|SQLITE_CANTOPEN|unable to open database/i,
    results: [10, 14],
    describe: always(
      'storage_unavailable',
      'A workspace database could not be read from or written to disk.',
      DOCTOR,
    ),
  },
];

const unknownFailure = always(
  'internal',
  'The workspace database refused the request.',
  `Try again. ${DOCTOR}`,
);

export function isSqliteError(err: unknown): boolean {
  if (err === null || typeof err !== 'object') return false;
  const { code, message } = err as { code?: unknown; message?: unknown };
  if (typeof code === 'string' && (code === 'ERR_SQLITE_ERROR' || code.startsWith('SQLITE_'))) return true;
  return (
    typeof message === 'string' && /constraint failed|SQLITE_|database (table )?is locked/i.test(message)
  );
}

/** A database error in plain words. */
export function fromSqlite(err: unknown): AppError {
  const { message, errcode } = err as { message?: unknown; errcode?: unknown };
  const text = typeof message === 'string' ? message : '';
  const result = typeof errcode === 'number' ? errcode : 0;
  const failure = FAILURES.find(
    ({ text: words, results }) =>
      words.test(text) || results.includes(result) || results.includes(result & 0xff),
  );
  return (failure?.describe ?? unknownFailure)(constrainedColumns(text));
}

/** The refusal of values that are taken, by the columns they belong to, each as "table.column". */
export function alreadyExists(columns: string[]): AppError {
  const subject = columns.length === 1 ? UNIQUE_SUBJECTS.get(columns[0]!) : undefined;
  if (subject) {
    const [message, next] = subject;
    return new AppError('conflict', message, { fields: columns.map(bareName) }, next);
  }
  const fields = columns.map(inWords);
  const message = fields.length
    ? `Something with that ${fields.join(' and ')} already exists.`
    : 'That already exists.';
  return new AppError(
    'conflict',
    message,
    fieldsDetail(fields),
    'Use a different value, or change the existing one instead.',
  );
}

function always(code: string, message: string, next: string): () => AppError {
  return () => new AppError(code, message, {}, next);
}

function fieldsDetail(fields: string[]): ErrorDetails {
  return fields.length ? { fields } : {};
}

/** The columns a constraint message names, as "table.column". An index on an expression names none. */
function constrainedColumns(message: string): string[] {
  const list = /constraint failed:[ \t]*(.*)/i.exec(message)?.[1] ?? '';
  return list
    .split(',')
    .map((piece) => piece.trim())
    .filter((piece) => /^[^\s.]+\.[^.]+$/.test(piece));
}

function bareName(column: string): string {
  return column.slice(column.lastIndexOf('.') + 1);
}

function inWords(column: string): string {
  return bareName(column).replaceAll('_', ' ').trim();
}
