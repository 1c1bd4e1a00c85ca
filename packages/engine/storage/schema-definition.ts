import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import type { StoreKey } from './refusals.ts';

export interface SchemaStep {
  version: number;
  name: string;
  up: (db: DatabaseSync) => void;
}

/** A view or trigger: never migrated, always created again from its one current definition. */
export interface DerivedObject {
  type: 'view' | 'trigger';
  name: string;
  sql: string;
}

/** The versioned schema of one store: a frozen baseline, numbered steps above it, and what derives from them. */
export interface SchemaDefinition {
  store: StoreKey;
  baselineVersion: number;
  /** The lowest version that can still be upgraded. */
  oldestAdoptableVersion: number;
  /** Creates the baseline's tables and indexes, each only if missing, so that it can adopt older databases. */
  baseline: (db: DatabaseSync) => void;
  steps: SchemaStep[];
  derived: DerivedObject[];
}

const DERIVED_PREFIX = /^\s*CREATE\s+(?:TEMP(?:ORARY)?\s+)?(VIEW|TRIGGER)\s+(IF\s+NOT\s+EXISTS\s+)?/i;
const IDENTIFIER = /^(?:"([A-Za-z_]\w*)"|([A-Za-z_]\w*))/;

const validated = new WeakSet<SchemaDefinition>();

export function schemaTargetVersion(def: SchemaDefinition): number {
  return def.steps.at(-1)?.version ?? def.baselineVersion;
}

/** Checks a definition once for the life of the process. */
export function validateSchemaDefinition(def: SchemaDefinition): void {
  if (validated.has(def)) return;
  const refuse = (message: string): never => {
    throw new AppError('internal', `${def.store} ${message}`);
  };
  if (!Number.isInteger(def.baselineVersion) || def.baselineVersion < 1) {
    refuse('schema baselineVersion must be a positive integer.');
  }
  def.steps.forEach(({ version }, index) => {
    const expected = def.baselineVersion + 1 + index;
    if (version !== expected) {
      refuse(
        `migration steps must be numbered contiguously from ${def.baselineVersion + 1}; ` +
          `found ${version} where ${expected} was expected.`,
      );
    }
  });
  const names = new Set<string>();
  for (const { type, name, sql } of def.derived) {
    const prefix = DERIVED_PREFIX.exec(sql);
    const kind = type.toUpperCase();
    if (prefix?.[1]?.toUpperCase() !== kind) refuse(`derived object ${name} must start with CREATE ${kind}.`);
    if (prefix![2]) refuse(`derived object ${name} must not use IF NOT EXISTS.`);
    const identifier = IDENTIFIER.exec(sql.slice(prefix![0].length));
    const declared = identifier?.[1] ?? identifier?.[2] ?? '?';
    if (declared !== name) refuse(`derived object ${name} declares a different name (${declared}).`);
    if (names.has(name)) refuse(`derived object ${name} is defined twice.`);
    names.add(name);
  }
  validated.add(def);
}

/** A view's or trigger's statement as SQLite keeps it, so that stored and defined texts compare. */
export function canonicalDerivedSql(sql: string): string {
  return sql
    .replace(DERIVED_PREFIX, (_, kind: string) => `CREATE ${kind.toUpperCase()} `)
    .replace(/[\s;]+$/, '');
}
