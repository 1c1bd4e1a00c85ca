import { isoUtcNow } from '#shared/stored-time.ts';
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

export interface ConfigEntry {
  value: string;
  updatedAt: string;
}

export function getConfig(control: ControlStore, key: string): string | null {
  return getConfigEntry(control, key)?.value ?? null;
}

export function getConfigEntry({ db }: ControlStore, key: string): ConfigEntry | null {
  return get(db, 'SELECT value, updated_at AS updatedAt FROM service_config WHERE key = :key', { key });
}

export function setConfig({ db }: ControlStore, key: string, value: string): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO service_config (key, value, updated_at) VALUES (:key, :value, :now)
       ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
      { key, value, now: isoUtcNow() },
    ),
  );
}

export function deleteConfig({ db }: ControlStore, key: string): void {
  writeTx(db, () => run(db, 'DELETE FROM service_config WHERE key = :key', { key }));
}
