/*
 * Keeps publish targets in the `publish_targets` table. An upsert trims the name and walks the
 * config for credential keys before it opens its transaction, so a refused target changes nothing;
 * it then looks for a row to overwrite and writes under that row's id. Lookups by name trim in the
 * same way, so ' Reports ' finds what was stored as 'Reports'.
 */
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import type { PublishTargetKind } from '#shared/reports/publish-targets.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export interface PublishTargetRow {
  id: string;
  name: string;
  kind: PublishTargetKind;
  /** Never holds a credential: those live in the operating system's keyring. */
  config_json: string;
  enabled: 0 | 1;
  created_at: string;
  updated_at: string;
}

export type PublishTargetInput = { name: string; kind: PublishTargetKind; config: unknown } & Optional<{
  id: string;
  /**
   * Left out means enabled, on an overwrite too: storing a disabled target again without this
   * turns it on.
   */
  enabled: boolean;
}>;

/** Keys that end in the name of a credential, such as apiToken or client_secret, but not accessKeyId. */
export const FORBIDDEN_SECRET_CONFIG_KEY_RE =
  /(?:(?:api|private|secret|secret[_-]?access)[_-]?key|secret|token|pass[_-]?(?:word|phrase))$/i;

/** Stores a target in place of the one with its id or, failing that, its name. */
export function upsertPublishTarget({ db }: WorkspaceStore, target: PublishTargetInput): PublishTargetRow {
  const name = target.name.trim();
  if (name === '') throw new AppError('invalid_input', 'Publish target name must be non-empty.');
  assertNoSecretKeysInConfig(target.config);
  return writeTx(db, () => {
    // The id and the name can match two different rows. `id IS :id` is 1 for the row with the id
    // and 0 for the other, so descending order puts the id's row first. Without an id, `:id` is
    // null, `id = :id` matches nothing and only the name counts.
    const existing = get<{ id: string }>(
      db,
      'SELECT id FROM publish_targets WHERE id = :id OR name = :name ORDER BY id IS :id DESC LIMIT 1',
      { id: target.id ?? null, name },
    );
    // The id is that of the row found, else the caller's, else a new one. On a conflict
    // `created_at` is not among the updated columns and so keeps its first value. A name held by
    // another row is not covered by `ON CONFLICT (id)` and makes the statement fail.
    return get<PublishTargetRow>(
      db,
      `INSERT INTO publish_targets (id, name, kind, config_json, enabled, created_at, updated_at)
       VALUES (:id, :name, :kind, :config, :enabled, :now, :now)
       ON CONFLICT (id) DO UPDATE SET
         name = excluded.name,
         kind = excluded.kind,
         config_json = excluded.config_json,
         enabled = excluded.enabled,
         updated_at = excluded.updated_at
       RETURNING *`,
      {
        id: existing?.id ?? target.id ?? `pub_${uuidv7()}`,
        name,
        kind: target.kind,
        config: JSON.stringify(target.config),
        enabled: target.enabled === false ? 0 : 1,
        now: isoUtcNow(),
      },
    )!;
  });
}

export function getPublishTarget({ db }: WorkspaceStore, id: string): PublishTargetRow | null {
  return get(db, 'SELECT * FROM publish_targets WHERE id = :id', { id });
}

export function getPublishTargetByName({ db }: WorkspaceStore, name: string): PublishTargetRow | null {
  return get(db, 'SELECT * FROM publish_targets WHERE name = :name', { name: name.trim() });
}

export function listPublishTargets({ db }: WorkspaceStore, onlyEnabled = false): PublishTargetRow[] {
  return all(db, `SELECT * FROM publish_targets ${onlyEnabled ? 'WHERE enabled = 1' : ''} ORDER BY name`);
}

export function deletePublishTarget({ db }: WorkspaceStore, id: string): boolean {
  return writeTx(db, () => run(db, 'DELETE FROM publish_targets WHERE id = :id', { id })) > 0;
}

/** Refuses settings with a credential anywhere in them and names the first. */
export function assertNoSecretKeysInConfig(value: unknown, path = 'config'): void {
  // Plain values end the recursion. Null needs its own test because its `typeof` is 'object'.
  if (value === null || typeof value !== 'object') return;
  if (Array.isArray(value)) {
    value.forEach((element, index) => {
      assertNoSecretKeysInConfig(element, `${path}[${index}]`);
    });
    return;
  }
  for (const [key, member] of Object.entries(value)) {
    const memberPath = `${path}.${key}`;
    // The key alone decides, even when its value is null or empty. The test comes before the
    // descent, so the outermost offending key is the one named.
    if (FORBIDDEN_SECRET_CONFIG_KEY_RE.test(key)) {
      throw new AppError(
        'invalid_input',
        `Publish target config must not contain secret field "${memberPath}"; ` +
          'store credentials strictly in OS SecretStore.',
      );
    }
    // The path grows with each level, so { login: { apiToken: 'x' } } is reported as
    // `config.login.apiToken`.
    assertNoSecretKeysInConfig(member, memberPath);
  }
}
