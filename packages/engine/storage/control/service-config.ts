/*
 * Keeps text settings by key in the service_config table, each with the time of its last write.
 * Reads query the database directly, while writes and deletions go through writeTx. Both setters
 * share one upsert and differ only in how they hand it to the database.
 */
import { isoUtcNow } from '#shared/stored-time.ts';
import { get, run, statement } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

/**
 * Relies on key being unique. Writing a key again replaces its value and time, even when the value
 * is the same.
 */
const SET = `
  INSERT INTO service_config (key, value, updated_at) VALUES (:key, :value, :now)
  ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`;

export interface ConfigEntry {
  value: string;
  updatedAt: string;
}

/**
 * Null means that the key has no row. A stored empty string comes back as it is.
 */
export function getConfig(control: Pick<ControlStore, 'db'>, key: string): string | null {
  return getConfigEntry(control, key)?.value ?? null;
}

export function getConfigEntry({ db }: Pick<ControlStore, 'db'>, key: string): ConfigEntry | null {
  return get(db, 'SELECT value, updated_at AS updatedAt FROM service_config WHERE key = :key', { key });
}

export function setConfig({ db }: ControlStore, key: string, value: string): void {
  writeTx(db, () => run(db, SET, { key, value, now: isoUtcNow() }));
}

/** For what the service keeps for itself. Not told as a change, since no screen shows it. */
export function setOwnConfig({ db }: ControlStore, key: string, value: string): void {
  writeTx(db, () => statement(db, SET).run({ key, value, now: isoUtcNow() }));
}

export function deleteConfig({ db }: ControlStore, key: string): void {
  writeTx(db, () => run(db, 'DELETE FROM service_config WHERE key = :key', { key }));
}
