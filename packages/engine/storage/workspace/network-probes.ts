/*
 * Keeps a log of connectivity checks in `network_probes`: one function appends a check, one reads
 * back the newest, one clears out old ones. The boolean a caller passes is stored as 1 or 0 and
 * comes back as that number.
 */
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Whether this computer itself reached the internet, looked at when a site didn't answer. */
export interface NetworkProbeRow {
  id: number;
  checked_at: string;
  vantage: string;
  ok: 0 | 1;
  detail: string | null;
}

export interface NetworkProbeInput {
  checkedAt: string;
  vantage: string;
  ok: boolean;
  detail: string | null;
}

export function addNetworkProbe({ db }: WorkspaceStore, { ok, ...probe }: NetworkProbeInput): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO network_probes (checked_at, vantage, ok, detail)
       VALUES (:checkedAt, :vantage, :ok, :detail)`,
      { ...probe, ok: ok ? 1 : 0 },
    ),
  );
}

export function getLatestNetworkProbe({ db }: WorkspaceStore): NetworkProbeRow | null {
  // Checks of the same instant are told apart by id, so the one with the higher id wins.
  return get(db, 'SELECT * FROM network_probes ORDER BY checked_at DESC, id DESC LIMIT 1');
}

/**
 * A check made exactly at `before` stays.
 */
export function deleteNetworkProbes({ db }: WorkspaceStore, before: string): number {
  return writeTx(db, () => run(db, 'DELETE FROM network_probes WHERE checked_at < :before', { before }));
}
