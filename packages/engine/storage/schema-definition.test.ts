import { expect, test } from 'vitest';
import {
  canonicalDerivedSql,
  type DerivedObject,
  type SchemaDefinition,
  validateSchemaDefinition,
} from './schema-definition.ts';

const step = (version: number) => ({ version, name: 'step', up: () => {} });
const view = (name: string, sql: string): DerivedObject => ({ type: 'view', name, sql });

test.each([
  [{ baselineVersion: 0 }, 'gsc schema baselineVersion must be a positive integer.'],
  [
    { steps: [step(3), step(5)] },
    'gsc migration steps must be numbered contiguously from 3; found 5 where 4 was expected.',
  ],
  [{ derived: [view('v', 'CREATE TRIGGER v')] }, 'gsc derived object v must start with CREATE VIEW.'],
  [
    { derived: [view('v', 'CREATE VIEW IF NOT EXISTS v AS SELECT 1')] },
    'gsc derived object v must not use IF NOT EXISTS.',
  ],
  [
    { derived: [view('v', 'CREATE VIEW w AS SELECT 1')] },
    'gsc derived object v declares a different name (w).',
  ],
  [
    { derived: [view('v', 'CREATE VIEW "v" AS SELECT 1'), view('v', 'create view v AS SELECT 2')] },
    'gsc derived object v is defined twice.',
  ],
] satisfies [Partial<SchemaDefinition>, string][])('%o is refused', (change, message) => {
  const sound = { baselineVersion: 2, oldestAdoptableVersion: 0, baseline: () => {}, steps: [], derived: [] };
  const def: SchemaDefinition = { store: 'gsc', ...sound, ...change };
  expect(() => validateSchemaDefinition(def)).toThrow(expect.objectContaining({ code: 'internal', message }));
});

test('spelling that SQLite does not keep makes no difference', () => {
  expect(canonicalDerivedSql('\n create  temp VIEW if not exists v AS\n SELECT 1 ;\n')).toBe(
    'CREATE VIEW v AS\n SELECT 1',
  );
});
