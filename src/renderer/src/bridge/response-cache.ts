/** The last good answers, for the time while the service is away. */

export interface KeptAnswer {
  data: unknown;
  readAt: Date;
}

export const RESPONSE_CACHE_LIMIT = 300;

/** In the order of storing. */
const responseCache = new Map<string, KeptAnswer>();

export function remember(requestKey: string, data: unknown): KeptAnswer {
  const answer = { data, readAt: new Date() };
  responseCache.delete(requestKey);
  responseCache.set(requestKey, answer);
  const [oldest] = responseCache.keys();
  if (responseCache.size > RESPONSE_CACHE_LIMIT) responseCache.delete(oldest!);
  return answer;
}

export function recall(requestKey: string): KeptAnswer | undefined {
  return responseCache.get(requestKey);
}
