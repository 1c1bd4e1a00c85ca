import type { z } from 'zod';
import type { leadChannelSchema, leadVerdictSchema } from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, flag, get, type Params } from '../query.ts';
import { wholeAmountOrNull } from '../whole-amount.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type LeadChannel = z.infer<typeof leadChannelSchema>;
export type LeadVerdict = z.infer<typeof leadVerdictSchema>;
/** What a lead-capture service reported about passing an enquiry on to the owner. */
export type LeadForwardOutcome = 'delivered' | 'failed' | 'not_configured';

/** An enquiry. One that is pending and has a `qualified_at` reads as qualified: genuine, with no outcome yet. */
export interface LeadReceiptRow {
  id: string;
  site_uid: string;
  received_at: string;
  source_page: string | null;
  channel: LeadChannel;
  utm_source: string | null;
  utm_campaign: string | null;
  locality_hint: string | null;
  lead_reference: string | null;
  client_verdict: LeadVerdict;
  job_value_cents: number | null;
  currency_code: string;
  verdict_updated_at: string | null;
  /** The enquiry's id at the service it was synced from. */
  external_id: string | null;
  forward_outcome: LeadForwardOutcome | null;
  qualified_at: string | null;
}

type LeadFields = Optional<{
  receivedAt: string | null;
  sourcePage: string | null;
  channel: LeadChannel | null;
  utmSource: string | null;
  utmCampaign: string | null;
  localityHint: string | null;
  leadReference: string | null;
  clientVerdict: LeadVerdict | null;
  jobValueCents: number | null;
  currencyCode: string | null;
}>;

export interface LeadReceiptInput extends LeadFields {
  id?: string | undefined;
  siteUid: string;
}

export interface SyncedLeadReceipt
  extends LeadFields,
    Optional<{ verdictUpdatedAt: string | null; forwardOutcome: LeadForwardOutcome | null }> {
  siteUid: string;
  externalId: string;
}

/**
 * Stores an enquiry entered here. One already there keeps its times and what a sync reported about it. The service only
 * stores those that a sync brings, with `upsertLeadReceiptByExternalId`.
 */
export function upsertLeadReceipt(workspace: WorkspaceStore, lead: LeadReceiptInput): LeadReceiptRow {
  const id = lead.id ?? `lead_${uuidv7()}`;
  const receivedAt = lead.receivedAt ?? isoUtcNow();
  return writeTx(workspace.db, () =>
    storeLead(workspace, {
      ...givenFields(lead),
      id,
      siteUid: lead.siteUid,
      receivedAt,
      verdictUpdatedAt: null,
      externalId: null,
      forwardOutcome: null,
    }),
  );
}

/** Records the owner's verdict. Without a job value, the stored one stays. */
export function updateLeadVerdict(
  workspace: WorkspaceStore,
  id: string,
  verdict: LeadVerdict | 'qualified',
  jobValueCents?: number | null,
): LeadReceiptRow | null {
  const now = isoUtcNow();
  return writeTx(workspace.db, () =>
    get<LeadReceiptRow>(
      workspace.db,
      `UPDATE lead_receipts
       SET client_verdict = iif(:verdict = 'qualified', 'pending', :verdict),
         qualified_at = CASE
           WHEN :verdict = 'qualified' THEN coalesce(qualified_at, :now)
           WHEN :verdict IN ('won', 'lost') THEN qualified_at
         END,
         job_value_cents = coalesce(:jobValueCents, job_value_cents),
         verdict_updated_at = :now
       WHERE id = :id RETURNING *`,
      { id, verdict, jobValueCents: wholeAmountOrNull(jobValueCents), now },
    ),
  );
}

/** A site's newest enquiries. */
export function listLeadReceipts(workspace: WorkspaceStore, siteUid: string, limit = 200): LeadReceiptRow[] {
  return all(
    workspace.db,
    'SELECT * FROM lead_receipts WHERE site_uid = :siteUid ORDER BY received_at DESC LIMIT :limit',
    { siteUid, limit },
  );
}

/** Every enquiry of a site, oldest first. The service counts them by period, from `listCountedReceipts`. */
export function listAllLeadReceipts(workspace: WorkspaceStore, siteUid: string): LeadReceiptRow[] {
  return all(workspace.db, 'SELECT * FROM lead_receipts WHERE site_uid = :siteUid ORDER BY received_at, id', {
    siteUid,
  });
}

/** What an enquiry is counted by. */
export type CountedReceipt = Pick<
  LeadReceiptRow,
  | 'id'
  | 'received_at'
  | 'utm_source'
  | 'utm_campaign'
  | 'lead_reference'
  | 'client_verdict'
  | 'qualified_at'
  | 'job_value_cents'
  | 'currency_code'
>;

/** Enquiries of a site: those that anybody knows of, or without those that a sync has brought so far. */
export interface ReceiptScope {
  siteUid: string;
  withSynced: boolean;
}

const IN_SCOPE = 'site_uid = :siteUid AND (:withSynced OR external_id IS NULL)';

/**
 * The enquiries of some time, from one instant to before another, oldest first. With them come all others that may have
 * the reference of one, whenever they arrived, since the same reference counts once. SQLite folds the case of ASCII
 * letters only, so any with others come too.
 */
export function listCountedReceipts(
  { db }: WorkspaceStore,
  { siteUid, withSynced }: ReceiptScope,
  { from, to }: { from: number; to: number },
): CountedReceipt[] {
  return all(
    db,
    `WITH known AS MATERIALIZED (
       SELECT id, lower(trim(lead_reference)) AS reference,
         coalesce(unixepoch(received_at) BETWEEN :first AND :last, 1) AS is_meant
       FROM lead_receipts WHERE ${IN_SCOPE}
     )
     SELECT id, received_at, utm_source, utm_campaign, lead_reference, client_verdict, qualified_at,
       job_value_cents, currency_code
     FROM lead_receipts JOIN known USING (id)
     WHERE is_meant OR reference GLOB '*[^ -~]*'
       OR reference IN (SELECT reference FROM known WHERE is_meant AND reference <> '')
     ORDER BY received_at, id`,
    { siteUid, withSynced: flag(withSynced), first: from / 1000, last: to / 1000 },
  );
}

/** When the first and the last enquiry arrived, or nulls without any. */
export function receivedBetween(
  { db }: WorkspaceStore,
  { siteUid, withSynced }: ReceiptScope,
): { first: string | null; last: string | null } {
  return get(
    db,
    `SELECT min(received_at) AS first, max(received_at) AS last FROM lead_receipts WHERE ${IN_SCOPE}`,
    { siteUid, withSynced: flag(withSynced) },
  )!;
}

/**
 * Stores what a lead-capture service knows of an enquiry. The service and the owner both give verdicts:
 * the service's never takes an enquiry back to pending, and never replaces a later one.
 */
export function upsertLeadReceiptByExternalId(
  workspace: WorkspaceStore,
  lead: SyncedLeadReceipt,
): LeadReceiptRow {
  const externalId = lead.externalId.trim();
  if (externalId === '') throw new AppError('invalid_input', 'Lead receipt externalId must be non-empty.');
  const now = isoUtcNow();
  return writeTx(workspace.db, () => {
    const stored = get<LeadReceiptRow>(
      workspace.db,
      'SELECT * FROM lead_receipts WHERE site_uid = :siteUid AND external_id = :externalId',
      { siteUid: lead.siteUid, externalId },
    );
    if (stored) return updateFromSync(workspace, stored, lead, now);
    const decided = lead.clientVerdict && lead.clientVerdict !== 'pending';
    return storeLead(workspace, {
      ...givenFields(lead),
      id: `lead_${uuidv7()}`,
      siteUid: lead.siteUid,
      receivedAt: lead.receivedAt ?? now,
      verdictUpdatedAt: lead.verdictUpdatedAt === undefined ? (decided ? now : null) : lead.verdictUpdatedAt,
      externalId,
      forwardOutcome: lead.forwardOutcome ?? null,
    });
  });
}

/** Inserts an enquiry, or replaces what was entered of the one with that id. */
function storeLead(workspace: WorkspaceStore, lead: Params): LeadReceiptRow {
  return get<LeadReceiptRow>(
    workspace.db,
    `INSERT INTO lead_receipts (id, site_uid, received_at, source_page, channel, utm_source, utm_campaign,
       locality_hint, lead_reference, client_verdict, job_value_cents, currency_code, verdict_updated_at,
       external_id, forward_outcome)
     VALUES (:id, :siteUid, :receivedAt, :sourcePage, coalesce(:channel, 'form'), :utmSource, :utmCampaign,
       :localityHint, :leadReference, coalesce(:clientVerdict, 'pending'), :jobValueCents,
       coalesce(:currencyCode, 'AUD'), :verdictUpdatedAt, :externalId, :forwardOutcome)
     ON CONFLICT (id) DO UPDATE SET
       source_page = excluded.source_page,
       channel = excluded.channel,
       utm_source = excluded.utm_source,
       utm_campaign = excluded.utm_campaign,
       locality_hint = excluded.locality_hint,
       lead_reference = excluded.lead_reference,
       client_verdict = excluded.client_verdict,
       job_value_cents = excluded.job_value_cents,
       currency_code = excluded.currency_code
     RETURNING *`,
    lead,
  )!;
}

function updateFromSync(
  workspace: WorkspaceStore,
  stored: LeadReceiptRow,
  lead: SyncedLeadReceipt,
  now: string,
): LeadReceiptRow {
  const given = givenFields(lead);
  const verdict = newVerdict(stored, lead);
  const isWithoutValue = stored.job_value_cents === null;
  const takesValue = given.jobValueCents !== null && (verdict !== null || isWithoutValue);
  // An amount never parts from its currency.
  const takesCurrency = takesValue || (verdict !== null && isWithoutValue);
  return get<LeadReceiptRow>(
    workspace.db,
    `UPDATE lead_receipts
     SET received_at = coalesce(:receivedAt, received_at),
       source_page = coalesce(:sourcePage, source_page),
       channel = coalesce(:channel, channel),
       utm_source = coalesce(:utmSource, utm_source),
       utm_campaign = coalesce(:utmCampaign, utm_campaign),
       locality_hint = coalesce(:localityHint, locality_hint),
       lead_reference = coalesce(:leadReference, lead_reference),
       forward_outcome = coalesce(:forwardOutcome, forward_outcome),
       client_verdict = coalesce(:clientVerdict, client_verdict),
       verdict_updated_at = coalesce(:verdictUpdatedAt, verdict_updated_at),
       qualified_at = iif(:clientVerdict IS 'spam', NULL, qualified_at),
       job_value_cents = coalesce(:jobValueCents, job_value_cents),
       currency_code = coalesce(:currencyCode, currency_code)
     WHERE id = :id RETURNING *`,
    {
      ...given,
      id: stored.id,
      forwardOutcome: lead.forwardOutcome ?? null,
      clientVerdict: verdict,
      verdictUpdatedAt: verdict && (lead.verdictUpdatedAt ?? now),
      jobValueCents: takesValue ? given.jobValueCents : null,
      currencyCode: takesCurrency ? given.currencyCode : null,
    },
  )!;
}

/** The service's verdict when it counts over the stored one, else null. */
function newVerdict(stored: LeadReceiptRow, lead: SyncedLeadReceipt): LeadVerdict | null {
  if (!lead.clientVerdict || lead.clientVerdict === 'pending') return null;
  const counts =
    stored.verdict_updated_at === null ||
    (lead.verdictUpdatedAt
      ? Date.parse(lead.verdictUpdatedAt) > Date.parse(stored.verdict_updated_at)
      : stored.client_verdict === 'pending');
  return counts ? lead.clientVerdict : null;
}

function givenFields(lead: LeadFields) {
  return {
    receivedAt: lead.receivedAt ?? null,
    sourcePage: lead.sourcePage ?? null,
    channel: lead.channel ?? null,
    utmSource: lead.utmSource ?? null,
    utmCampaign: lead.utmCampaign ?? null,
    localityHint: lead.localityHint ?? null,
    leadReference: lead.leadReference ?? null,
    clientVerdict: lead.clientVerdict ?? null,
    jobValueCents: wholeAmountOrNull(lead.jobValueCents),
    currencyCode: lead.currencyCode ?? null,
  };
}
