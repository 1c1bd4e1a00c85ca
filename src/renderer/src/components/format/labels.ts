/*
 * Translates stored keys into the words shown for them. The three lookup functions go through
 * ownEntry, so a name that objects merely inherit, such as "constructor", counts as unknown. Each
 * has a fallback, so an unexpected key still gives a label and never an error or a blank.
 */
import { ownEntry } from '#shared/own-entry.ts';
import type { StatusTone } from '../pieces/status-badge.tsx';

export interface VerdictWords {
  label: string;
  tone: StatusTone;
}

const VERDICTS: Readonly<Record<string, VerdictWords>> = {
  worked: { label: 'Worked', tone: 'pass' },
  regressed: { label: 'Regressed', tone: 'fail' },
  inconclusive: { label: 'Inconclusive', tone: 'neutral' },
  waiting_gsc_lag: { label: 'Waiting GSC Lag', tone: 'warn' },
};

const CLIENT_GROUPS = {
  local_client: 'Local Clients',
  own_app: 'Own Apps',
  own_agency: 'Own Agency',
  prospect: 'Prospects',
};

const CLICK_BASES = {
  site_observed_ctr: "from this site's click-through rates",
  mixed: "partly from this site's click-through rates",
};

/** Where reports are published, by the kind of target */
export const PUBLISH_TARGET_KINDS = {
  cloudflare_pages: 'Cloudflare Pages',
  cloudflare_r2: 'Cloudflare R2',
  s3_compatible: 'S3-compatible storage',
  sftp: 'SFTP',
} as const;

/** What the read-back of a release found. */
export function verdictMeta(verdict: string | null | undefined): VerdictWords {
  // A null, undefined or unlisted verdict all read as still pending, with a warning tone.
  return ownEntry(VERDICTS, verdict ?? '') ?? { label: 'Pending Read-Back', tone: 'warn' };
}

export function clientGroupLabel(group: string): string {
  return ownEntry<string>(CLIENT_GROUPS, group) ?? 'Custom';
}

/** What an estimate of clicks rests on. */
export function clickBasisLabel(basis: string): string {
  // Any basis without an entry, "default_conservative_curve" for one, gets this wording.
  return ownEntry<string>(CLICK_BASES, basis) ?? 'conservative default';
}
