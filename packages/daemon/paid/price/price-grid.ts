import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { refuseDirectPaidRun } from '#shared/refuse-direct-paid-run.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { requireSite } from '../../sites/require-site.ts';
import { requireToday } from '../../sure-clock.ts';
import { dfsPayload } from './dfs-payload.ts';
import { pricedRun } from './priced-run.ts';

type Asked = DaemonInput<'geoGrid.run'>;

/** Tells what a map grid around one of the business's places costs. */
export async function priceGrid(service: ServiceContext, asked: Asked): Promise<DaemonOutput<'geoGrid.run'>> {
  if (asked.dryRun === false) refuseDirectPaidRun('A Maps geo-grid sweep');
  // Saved answers that are too old by now would count as free.
  await requireToday(service);
  const site = requireSite(service.stores.workspace, { siteUid: asked.siteUid });
  // None of these changes what is sent.
  const { async: _async, idempotencyKey: _key, dryRun: _dryRun, ...kept } = asked;
  const payload = gridPayload(service, site, kept);
  return pricedRun(service, 'maps_grid', { method: 'geoGrid.run', site, payload, asked: kept });
}

/** Exactly what a map grid would send. */
export function gridPayload(
  { stores }: Stored,
  site: SiteRow,
  { queryText, ...asked }: Asked,
): PaidRunPayload {
  return dfsPayload({ stores }, site, { ...asked, action: 'maps_grid', queries: [queryText] });
}
