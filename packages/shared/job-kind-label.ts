import type { z } from 'zod';
import type { jobKindSchema } from './daemon-registry/primitives.ts';
import { keyToWords } from './key-to-words.ts';
import { ownEntry } from './own-entry.ts';

export const JOB_KIND_LABELS: Readonly<Record<z.infer<typeof jobKindSchema>, string>> = {
  snapshot: 'Snapshot',
  gsc_backfill: 'Search Console backfill',
  crawl: 'Site crawl',
  dfs_run: 'DataForSEO run',
  dfs_collect: 'DataForSEO pickup',
  geo_grid: 'Maps grid',
  visibility_batch: 'AI visibility check',
  prospect_audit: 'Prospect audit',
  work_order_submit: 'Work Order submit',
  report_export: 'Report export',
  backup_export: 'Backup',
  backup_verify: 'Backup check',
  backup_restore: 'Restore',
  run_due: 'Scheduled runs',
  report_month_export: 'Monthly client reports',
  site_export: 'Site export',
  site_purge: 'Site removal',
  alert_checks: 'Alert checks',
  webhook_delivery: 'Alert webhook',
  backup_nightly: 'Nightly backup',
};

/** A newer service may run kinds that this build has no words for yet. */
export function jobKindLabel(kind: string | null | undefined): string | null {
  if (!kind) return null;
  return ownEntry<string>(JOB_KIND_LABELS, kind) ?? keyToWords(kind);
}
