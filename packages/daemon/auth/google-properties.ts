/*
 * Lists the Search Console and Analytics properties of the connected account in one answer.
 * Failing to get a token is thrown, while a later failure of one list becomes a text beside the
 * other list.
 */
import type { GooglePropertyList } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import type { ServiceContext } from '../service-context.ts';
import { listAnalyticsProperties, listSearchProperties } from '../sources/google/properties.ts';
import { connectedAccount } from './connected-account.ts';

/** What the connected account can read. Of two services, one may fail. */
export async function googleProperties(service: ServiceContext): Promise<GooglePropertyList> {
  // Without access, nothing can be said of either.
  await service.googleAccess.token();
  // Neither list can reject the whole, as listOrReason catches its error. Reading the account
  // still can.
  const [account, [gsc, gscError], [ga4, ga4Error]] = await Promise.all([
    connectedAccount(service.secrets),
    listOrReason(listSearchProperties(service)),
    listOrReason(listAnalyticsProperties(service)),
  ]);
  return { account: account?.email ?? null, gsc, gscError, ga4, ga4Error };
}

/**
 * One of the pair is always null. An account without properties gives [[], null], which differs
 * from a failure.
 */
async function listOrReason<Item>(list: Promise<Item[]>): Promise<[Item[], null] | [null, string]> {
  try {
    return [await list, null];
  } catch (error) {
    const { message, next } = toPlainAppError(error);
    return [null, next ? `${message} ${next}` : message];
  }
}
