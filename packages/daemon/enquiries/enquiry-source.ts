import { z } from 'zod';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { pastedKey } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { saveFault } from '../sites/faulty-settings.ts';
import { requireSite } from '../sites/require-site.ts';

/** Where a site's enquiries come from: a Worker of the owner's own. Its token is in the keyring. */
const sourceSchema = z.object({
  /** The Worker's origin. */
  address: z.string(),
  /** When the first address was saved. */
  setUpAt: z.string(),
  /** Where the next sync goes on. */
  cursor: z.string().nullable(),
  syncedAt: z.string().nullable(),
});
export type EnquirySource = z.infer<typeof sourceSchema>;

export function enquirySource(workspace: WorkspaceStore, siteUid: string): EnquirySource | null {
  const stored = workspace.getMeta(keyOf(siteUid));
  if (stored === null) return null;
  const read = sourceSchema.safeParse(parseJson(stored));
  if (read.success) return read.data;
  throw new AppError(
    'storage_unavailable',
    "The saved address of the site's enquiries is damaged.",
    { siteUid },
    'Save it again in Settings › Enquiries.',
  );
}

export function hasSource(workspace: WorkspaceStore, siteUid: string): boolean {
  return workspace.getMeta(keyOf(siteUid)) !== null;
}

export function storeSource(workspace: WorkspaceStore, siteUid: string, source: EnquirySource): void {
  workspace.setMeta(keyOf(siteUid), JSON.stringify(source));
}

/**
 * Without a token, the saved one stays. The next sync begins from the start, as another Worker knows nothing of where this
 * one was, also one that was rebuilt at the same address.
 */
export async function saveSource(
  service: ServiceContext,
  { siteUid, endpointUrl, authToken }: DaemonInput<'leads.saveConfig'>,
): Promise<void> {
  const { stores, secrets } = service;
  const site = requireSite(stores.workspace, { siteUid });
  const address = workerAddress(endpointUrl);
  if (authToken?.trim()) {
    await secrets.save(tokenName(siteUid), pastedKey(authToken, 'authToken'));
    try {
      requireSite(stores.workspace, { siteUid });
    } catch (error) {
      // The site was removed while the keyring was waited for.
      await secrets.remove(tokenName(siteUid));
      throw error;
    }
  }
  // A damaged one is mended by saving it again.
  const before = sourceSchema.safeParse(parseJson(stores.workspace.getMeta(keyOf(siteUid)) ?? '')).data;
  storeSource(stores.workspace, siteUid, {
    address,
    setUpAt: before?.setUpAt ?? isoUtcNow(),
    cursor: null,
    syncedAt: before?.syncedAt ?? null,
  });
  // What was wrong says nothing of what it was changed to.
  saveFault(stores.workspace, site, 'enquiries', null);
}

export async function syncToken({ secrets }: ServiceContext, siteUid: string): Promise<string> {
  const token = await secrets.read(tokenName(siteUid));
  if (token !== null) return token;
  throw new AppError(
    'invalid_input',
    "There is no saved sync token for this site's enquiries.",
    { reason: 'no_sync_token' },
    "Save one of the site's sync_tokens in Settings › Enquiries.",
  );
}

/** For the removal of a site. Answers whether there was a token. */
export async function deleteSyncToken(
  { secrets, stores }: ServiceContext,
  siteUid: string,
): Promise<boolean> {
  try {
    return await secrets.remove(tokenName(siteUid));
  } catch (error) {
    // A site without enquiries has none, and needs no keyring to be removed.
    if (!hasSource(stores.workspace, siteUid)) return false;
    throw error;
  }
}

/** The Worker's own address, as it is saved. */
export function workerAddress(typed: string): string {
  const url = URL.parse(typed.trim());
  const isBare = url && url.pathname === '/' && !url.search && !url.hash && !url.username && !url.password;
  if (isBare && url.protocol === 'https:') return url.origin;
  throw new AppError(
    'invalid_input',
    'The address of a Worker begins with https:// and has no path.',
    { field: 'endpointUrl' },
    'Give the address alone, such as https://leads.example.com. /sync is added to it.',
  );
}

/** In the workspace, so that no backup holds a cursor without the enquiries before it. It goes with the site. */
function keyOf(siteUid: string): string {
  return `site.enquiries.${siteUid}`;
}

function tokenName(siteUid: string): string {
  return `enquiries-sync-${siteUid}`;
}
