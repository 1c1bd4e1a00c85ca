import { setTimeout as pause } from 'node:timers/promises';
import { Slots } from '../../jobs/slots.ts';
import type { CrawlerRules } from './crawler-rules.ts';

const HOSTS_AT_ONCE = 4;

/** Visits the pages of several hosts: some hosts at once, and each one's pages in turn, as slowly as it asks for. */
export async function visitHosts(
  addresses: readonly string[],
  rules: CrawlerRules,
  signal: AbortSignal,
  visit: (address: string) => Promise<void>,
): Promise<void> {
  const slots = new Slots(HOSTS_AT_ONCE);
  const visitAll = async (ofHost: readonly string[]) => {
    for (const [index, address] of ofHost.entries()) {
      if (index > 0) await pause(await rules.pauseMs(address), null, { signal });
      await visit(address);
    }
  };
  const hosts = [...Map.groupBy(addresses, (address) => new URL(address).host).values()];
  const ended = await Promise.allSettled(hosts.map((ofHost) => slots.take(() => visitAll(ofHost))));
  const failed = ended.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
}
