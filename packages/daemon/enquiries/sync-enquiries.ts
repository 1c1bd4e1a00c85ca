import { setImmediate as nextTurn } from 'node:timers/promises';
import {
  type LeadReceiptRow,
  upsertLeadReceiptByExternalId,
} from '#engine/storage/workspace/lead-receipts.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { LeadSyncResult } from '#shared/daemon-registry/outputs/lead-receipts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { saveFault } from '../sites/faulty-settings.ts';
import { requireSite } from '../sites/require-site.ts';
import { askWorker, type WorkerAnswer } from '../sources/enquiries/ask-worker.ts';
import {
  type EnquirySource,
  enquirySource,
  storeSource,
  syncToken,
  workerAddress,
} from './enquiry-source.ts';

type Receipt = WorkerAnswer['receipts'][number];

/** A Worker that never comes to an end would hold up all other scheduled work. */
const MOST_REQUESTS = 200;
/** So many are stored at once, in about a twentieth of a second. Then others who wait for the service have their turn. */
const STORED_AT_ONCE = 400;

/** Fetches what is new at the site's Worker, and merges it with what is here. */
export async function syncEnquiries(
  service: ServiceContext,
  { siteUid, endpointUrl }: { siteUid: string; endpointUrl?: string | undefined },
  signal: AbortSignal = service.stopping,
): Promise<LeadSyncResult> {
  const { stores, http } = service;
  const site = requireSite(stores.workspace, { siteUid });
  const { address } = savedSource(service, siteUid);
  // The saved token must not go to an address that only this request names.
  if (endpointUrl?.trim() && workerAddress(endpointUrl) !== address) throw unsavedAddress();
  const token = await syncToken(service, siteUid);
  const synced = new Map<string, LeadReceiptRow>();
  /** The site and its address can change whenever something is waited for. */
  const currentSource = () => {
    requireSite(stores.workspace, { siteUid });
    return sourceAt(service, siteUid, address);
  };
  for (let left = MOST_REQUESTS, isDone = false; !isDone; left -= 1) {
    if (left === 0) throw endless();
    const askedAt = isoUtcNow();
    const { cursor } = sourceAt(service, siteUid, address);
    const answer = await askWorker(http, { address, token, siteUid, cursor, signal });
    for (let from = 0; from < answer.receipts.length; from += STORED_AT_ONCE) {
      currentSource();
      joinWrites(stores.workspace.db, () => {
        for (const receipt of answer.receipts.slice(from, from + STORED_AT_ONCE)) {
          const row = upsertLeadReceiptByExternalId(stores.workspace, storedForm(siteUid, receipt));
          synced.set(row.id, row);
        }
      });
      await nextTurn(null, { signal });
    }
    // Only now: an answer that was stored in part is asked for again.
    const source = currentSource();
    // The address was saved anew meanwhile, to begin from the start.
    if (source.cursor !== cursor) continue;
    const next = answer.cursor ?? cursor;
    isDone = !answer.has_more;
    const syncedAt = isDone ? askedAt : source.syncedAt;
    storeSource(stores.workspace, siteUid, { ...source, cursor: next, syncedAt });
    if (!isDone && next === cursor) throw endless();
  }
  saveFault(stores.workspace, site, 'enquiries', null);
  const verdicts = [...synced.values()].map(({ client_verdict }) => client_verdict);
  return {
    siteUid,
    synced: verdicts.length,
    wonCount: verdicts.filter((verdict) => verdict === 'won').length,
    pendingCount: verdicts.filter((verdict) => verdict === 'pending').length,
    cursor: sourceAt(service, siteUid, address).cursor,
  };
}

function savedSource({ stores }: Stored, siteUid: string): EnquirySource {
  const source = enquirySource(stores.workspace, siteUid);
  if (source) return source;
  throw unsavedAddress();
}

function sourceAt({ stores }: Stored, siteUid: string, address: string): EnquirySource {
  const source = savedSource({ stores }, siteUid);
  if (source.address === address) return source;
  throw new AppError('conflict', 'The address was changed during the sync.', {}, 'Sync again.');
}

function unsavedAddress(): AppError {
  return new AppError('invalid_input', 'Save the address first.', { field: 'endpointUrl' });
}

function endless(): AppError {
  return new AppError(
    'provider_unavailable',
    'The Worker says again and again that it has more enquiries.',
    { reason: 'endless_sync' },
    'What came so far is saved. Check how the Worker answers /sync.',
  );
}

function storedForm(siteUid: string, receipt: Receipt) {
  return {
    siteUid,
    externalId: receipt.id,
    receivedAt: receipt.received_at,
    sourcePage: receipt.source_page,
    channel: receipt.channel,
    utmSource: receipt.utm_source,
    utmCampaign: receipt.utm_campaign,
    localityHint: receipt.locality_hint,
    leadReference: receipt.lead_reference,
    clientVerdict: receipt.client_verdict,
    verdictUpdatedAt: receipt.verdict_updated_at,
    jobValueCents: receipt.job_value_cents,
    currencyCode: receipt.currency_code,
    forwardOutcome: receipt.forward_outcome,
  };
}
