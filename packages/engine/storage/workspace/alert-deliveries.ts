import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Something to tell the owner outside the application. It is stored before it is sent. */
export interface DeliveryRow {
  id: number;
  channel: 'desktop' | 'webhook';
  purpose: 'alert' | 'digest' | 'test';
  alert_key: string | null;
  occurrence: number | null;
  site_uid: string | null;
  /** "grouped" was told together with others, or is left to the digest. */
  outcome: 'queued' | 'sent' | 'grouped' | 'failed' | 'not_supported';
  reason: string | null;
  /** When it was queued, then when it was sent. Of a digest, the end of what it tells. */
  at: string;
}

type NewDelivery = Pick<DeliveryRow, 'channel' | 'purpose' | 'at'> &
  Partial<Pick<DeliveryRow, 'alert_key' | 'occurrence' | 'site_uid'>>;

/** Null when this occurrence of the alert has its delivery on the channel already. */
export function queueDelivery({ db }: WorkspaceStore, delivery: NewDelivery): DeliveryRow | null {
  const { channel, purpose, alert_key = null, occurrence = null, site_uid: siteUid = null, at } = delivery;
  return writeTx(db, () =>
    get(
      db,
      `INSERT INTO alert_deliveries (channel, purpose, alert_key, occurrence, site_uid, outcome, at)
       VALUES (:channel, :purpose, :alert_key, :occurrence, :siteUid, 'queued', :at)
       ON CONFLICT (channel, alert_key, occurrence) WHERE purpose = 'alert' DO NOTHING
       RETURNING *`,
      { channel, purpose, alert_key, occurrence, siteUid, at },
    ),
  );
}

export function queuedDeliveries({ db }: WorkspaceStore, channel: DeliveryRow['channel']): DeliveryRow[] {
  return all(
    db,
    `SELECT * FROM alert_deliveries WHERE channel = :channel AND outcome = 'queued' ORDER BY at, id`,
    { channel },
  );
}

export function getDelivery({ db }: WorkspaceStore, id: number): DeliveryRow | null {
  return get(db, 'SELECT * FROM alert_deliveries WHERE id = :id', { id });
}

/** A digest keeps its time, from which the next one goes on. */
export function settleDelivery(
  { db }: WorkspaceStore,
  id: number,
  outcome: DeliveryRow['outcome'],
  reason: string | null,
  now: string,
): void {
  writeTx(db, () =>
    run(
      db,
      `UPDATE alert_deliveries SET outcome = :outcome, reason = :reason, at = iif(purpose = 'digest', at, :now)
       WHERE id = :id`,
      { id, outcome, reason, now },
    ),
  );
}

/**
 * When the last digest was made, or the last before a time. One that reached nobody counts only once it is older than
 * `forgotten`, since until then the next one tells the same.
 */
export function lastDigestAt({ db }: WorkspaceStore, forgotten: string, before = 'Z'): string | null {
  return get<{ at: string | null }>(
    db,
    `SELECT max(at) AS at FROM alert_deliveries
     WHERE purpose = 'digest' AND at < :before AND (outcome NOT IN ('failed', 'not_supported') OR at < :forgotten)`,
    { before, forgotten },
  )!.at;
}

/** How many notifications were shown since a time; those told together count as one. */
export function countShown({ db }: WorkspaceStore, since: string): number {
  return get<{ shown: number }>(
    db,
    `SELECT count(*) AS shown FROM alert_deliveries
     WHERE channel = 'desktop' AND purpose <> 'test' AND outcome = 'sent' AND at > :since`,
    { since },
  )!.shown;
}
