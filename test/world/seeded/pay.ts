import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { settleReservation } from '#engine/storage/spend/spend-ledger.ts';
import type { Story } from './story.ts';

/** A request to DataForSEO that cost what it was expected to. */
export function pay(
  { service }: Story,
  siteUid: string,
  command: string,
  endpoint: string,
  micros: number,
): void {
  const { dfs } = service.context.stores;
  const ledgerId = reserveSpend(dfs, { siteUid, command, endpoint, estimatedMicros: micros });
  settleReservation(dfs, ledgerId, micros, 'Charged as estimated.');
}
