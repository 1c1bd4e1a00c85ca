import { get } from '#engine/storage/query.ts';
import { listSiteCertificates } from '#engine/storage/workspace/site-certificates.ts';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { clearSiteUnreachable } from '#engine/storage/workspace/site-unreachable.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { Slots } from '../jobs/slots.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { checkCertificate } from '../site-checks/check-certificate.ts';
import { askForHomePage, type HomePage } from '../site-checks/fetch-home-page.ts';
import { isOnline } from '../site-checks/own-connection.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { FIRST_BYTES } from '../sources/web/is-page.ts';
import { onItsOwn } from './on-its-own.ts';

const AT_ONCE = 10;
/**
 * After that the next site has its turn, while the answer is still waited for. Where hundreds of sites hang with their
 * server, a round would otherwise take so long that it looks like a sleep, and none of them would ever count as down.
 */
const TURN_MS = 2_000;
/** Rounds come every five minutes. After a longer pause this computer has slept. */
const SLEPT_AFTER_MS = 10 * MINUTE_MS;

/** Asks every site once whether it answers, and where one gives no answer whether this computer is online. */
export async function checkReachability(
  sites: readonly SiteRow[],
  helpers: Pick<JobHelpers, 'service' | 'signal'>,
): Promise<void> {
  const { service, signal } = helpers;
  const { workspace } = service.stores;
  // The checks of a round have one time, so that the length of an outage doesn't hang on whose turn came when.
  const checkedAt = isoUtcNow();
  const afterWake = hasSlept(service);
  const slots = new Slots(AT_ONCE);
  const pages = await Promise.all(
    sites.map((site) =>
      inTurn(slots, service, () =>
        onItsOwn(site, helpers, () => askForHomePage(service, site, signal, FIRST_BYTES)),
      ),
    ),
  );
  const asked = pages.filter((page) => page !== null);
  const isSilent = ({ check }: HomePage) => check.outcome !== 'ok' && check.outcome !== 'http_status';
  if (!asked.some(isSilent) || (await isOnline(service, signal))) {
    for (const [index, page] of pages.entries()) {
      const host = page && hostToLookAt(service, page);
      const site = sites[index]!;
      if (host) await onItsOwn(site, helpers, () => checkCertificate(service, site, host, signal));
    }
  }
  joinWrites(workspace.db, () => {
    for (const { answer, check } of asked) {
      if (!isStillThere(workspace, check.siteUid)) continue;
      addSiteCheck(workspace, { ...check, checkedAt, afterWake });
      // A snapshot may have noted the site as unreachable, which it no longer is.
      const isReached = !(answer instanceof HttpFailure) && answer.status < 500;
      if (isReached) clearSiteUnreachable(workspace, check.siteUid, checkedAt);
    }
  });
}

async function inTurn<Answer>(
  slots: Slots,
  { clock }: Pick<ServiceContext, 'clock'>,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  const { answer } = await slots.take(async () => {
    const answer = ask();
    const turn = Promise.withResolvers<void>();
    const takeBack = clock.after(TURN_MS, turn.resolve);
    await Promise.race([answer, turn.promise]).finally(takeBack);
    return { answer };
  });
  return answer;
}

/** Whose certificate may have just expired, or have just been renewed after that. */
function hostToLookAt({ stores }: Stored, { answer, check }: HomePage): string | null {
  if (answer instanceof HttpFailure) {
    return answer.reason === 'tls_failure' ? String(answer.details.host) : null;
  }
  const { host } = new URL(answer.url);
  const stored = listSiteCertificates(stores.workspace, check.siteUid).find((seen) => seen.host === host);
  return stored && stored.not_after <= isoUtcNow() ? host : null;
}

/** Whether this run of the service paused between its rounds. */
function hasSlept({ stores, runtime }: ServiceContext): boolean {
  const { last } = get<{ last: string | null }>(
    stores.workspace.db,
    'SELECT max(checked_at) AS last FROM site_checks WHERE checked_at >= :startedAt',
    { startedAt: runtime.startedAt },
  )!;
  return last !== null && Date.now() - Date.parse(last) > SLEPT_AFTER_MS;
}

function isStillThere({ db }: WorkspaceStore, siteUid: string): boolean {
  return get(db, 'SELECT 1 FROM sites WHERE site_uid = :siteUid', { siteUid }) !== null;
}
