import type { SiteRecord } from '#bridge/records/site-record.ts';

interface DecideBy {
  day: string;
  /** The day itself counts: it is the last one. */
  passed: boolean;
}

/** By when to decide on a prospect; null when no date was set. */
export function prospectDecideBy(
  { prospect_expires_at: expires }: Pick<SiteRecord, 'prospect_expires_at'>,
  today: string,
): DecideBy | null {
  const day = expires?.slice(0, 10);
  return day ? { day, passed: day <= today } : null;
}
