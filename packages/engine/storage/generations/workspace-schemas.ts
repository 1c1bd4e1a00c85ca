/*
 * Pairs each store with the schema definition it uses by default. Opening a workspace spreads the
 * caller's partial set over these, so one store's definition can be replaced while the others
 * stay.
 */
import type { StoreKey } from '../refusals.ts';
import { CONTROL_SCHEMA_DEFINITION } from '../schema/control-schema.ts';
import { DFS_SCHEMA_DEFINITION } from '../schema/dfs-schema.ts';
import { GSC_SCHEMA_DEFINITION } from '../schema/gsc-schema.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from '../schema/workspace-schema.ts';
import type { SchemaDefinition } from '../schema-definition.ts';

export type WorkspaceSchemas = Record<StoreKey, SchemaDefinition>;

export const DEFAULT_WORKSPACE_SCHEMAS: WorkspaceSchemas = {
  control: CONTROL_SCHEMA_DEFINITION,
  dfs: DFS_SCHEMA_DEFINITION,
  gsc: GSC_SCHEMA_DEFINITION,
  workspace: WORKSPACE_SCHEMA_DEFINITION,
};
