import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import type { ControlStore } from '../storage/control/control-store.ts';
import { insertPurgeTombstone, type PurgeTombstone } from '../storage/control/purge-tombstones.ts';
import { all } from '../storage/query.ts';
import { APPLICATION_IDS, openDatabase } from '../storage/sqlite-file.ts';
import type { WorkspaceStore } from '../storage/workspace/workspace-store.ts';
import { writeTx } from '../storage/write-tx.ts';

/** A site that was removed for good, and that a restored copy holds again. */
export interface PurgedSite {
  siteUid: string;
  name: string;
  slug: string;
  purgedAt: string;
}

/** Fixed for good: every record of a removed site is found again by it. */
const SITE_LABEL = 'drumel-site-purge-v1:';
const MOST_TRIES = 5;

/** Recognises a site without telling which one it was. */
export function siteIdHash(siteUid: string): string {
  return createHash('sha256')
    .update(SITE_LABEL + siteUid, 'utf8')
    .digest('hex');
}

export function listSiteTombstones({ db }: Pick<ControlStore, 'db'>): PurgeTombstone[] {
  return all(
    db,
    `SELECT * FROM purge_tombstone WHERE target_kind = 'site' AND identity_sha256 <> ''
     ORDER BY purged_at, tombstone_id`,
  );
}

/**
 * The records of removed sites in a control database that a service may be using: read from a copy, so that nothing
 * appears beside it. Null when they can't be read.
 */
export function readSiteTombstonesFromFile(controlDbPath: string): PurgeTombstone[] | null {
  if (!existsSync(controlDbPath)) return [];
  let folder: string | null = null;
  try {
    folder = mkdtempSync(join(tmpdir(), `${PRODUCT_SLUG}-tombstones-`));
    for (let tries = 1; tries <= MOST_TRIES; tries += 1) {
      const copy = copyWhileStill(controlDbPath, join(folder, 'control.db'));
      if (!copy) continue;
      using db = openDatabase(copy, { applicationId: APPLICATION_IDS.control, create: false });
      return listSiteTombstones({ db });
    }
    return null;
  } catch {
    return null;
  } finally {
    if (folder) rmSync(folder, { recursive: true, force: true });
  }
}

/** Null when the database was written to meanwhile: its log would then not belong to the copied file. */
function copyWhileStill(source: string, target: string): string | null {
  const files = [source, `${source}-wal`];
  const state = () => files.map((file) => (existsSync(file) ? statSync(file, { bigint: true }) : null));
  const before = state();
  for (const [index, file] of files.entries()) {
    const copy = index === 0 ? target : `${target}-wal`;
    rmSync(copy, { force: true });
    if (before[index]) copyFileSync(file, copy);
  }
  const after = state();
  const isSame = before.every(
    (was, index) => was?.size === after[index]?.size && was?.mtimeNs === after[index]?.mtimeNs,
  );
  return isSame ? target : null;
}

export function findPurgedSitesPresent(
  { db }: Pick<WorkspaceStore, 'db'>,
  tombstones: readonly PurgeTombstone[],
): PurgedSite[] {
  if (tombstones.length === 0) return [];
  const purgedAt = new Map(tombstones.map((each) => [each.identity_sha256, each.purged_at]));
  const sites = all<Omit<PurgedSite, 'purgedAt'>>(db, 'SELECT site_uid AS siteUid, name, slug FROM sites');
  return sites.flatMap((site) => {
    const at = purgedAt.get(siteIdHash(site.siteUid));
    return at === undefined ? [] : [{ ...site, purgedAt: at }];
  });
}

/** Answers how many were new there. */
export function copySiteTombstones(control: ControlStore, tombstones: readonly PurgeTombstone[]): number {
  if (tombstones.length === 0) return 0;
  return writeTx(control.db, () =>
    tombstones.reduce((added, tombstone) => added + insertPurgeTombstone(control, tombstone), 0),
  );
}
