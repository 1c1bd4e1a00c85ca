import type { BridgeCall } from '#bridge/bridge-types.ts';
import { CallQuery } from './call-query.ts';

/** What is shown now, by call and input. */
const queries = new Map<string, CallQuery<BridgeCall>>();

/** The one query that all who show the same thing have in common. */
export function sharedQuery<Name extends BridgeCall>(name: Name, inputText: string): CallQuery<Name> {
  const requestKey = `${name}|${inputText}`;
  let query = queries.get(requestKey) as CallQuery<Name> | undefined;
  if (!query) {
    query = new CallQuery(name, inputText, () => queries.delete(requestKey));
    queries.set(requestKey, query as unknown as CallQuery<BridgeCall>);
  }
  return query;
}

/** Reads again whatever is shown of one site. */
export function reloadSite(siteUid: string): void {
  for (const [requestKey, query] of queries) if (requestKey.includes(`"${siteUid}"`)) query.reload();
}
