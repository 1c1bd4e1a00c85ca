import type { SchemaDefinition } from '../schema-definition.ts';

export const WORKSPACE_SCHEMA_DEFINITION: SchemaDefinition = {
  store: 'workspace',
  baselineVersion: 2,
  oldestAdoptableVersion: 1,
  baseline: (db) =>
    db.exec('CREATE TABLE IF NOT EXISTS workspace_meta (key TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT'),
  steps: [],
  derived: [],
};
