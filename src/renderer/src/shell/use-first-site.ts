import { useState } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';

/**
 * The site that counts until one is chosen. It stays the same when another comes to stand before it in the list:
 * somebody may be typing its settings.
 */
export function useFirstSite(rows: readonly PortfolioRow[] | undefined): string | null {
  const [first, setFirst] = useState<string | null>(null);
  if (!rows || rows.some(({ site_uid }) => site_uid === first)) return first;
  const next = rows[0]?.site_uid ?? null;
  if (next !== first) setFirst(next);
  return next;
}
