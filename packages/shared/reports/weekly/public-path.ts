const CHARACTERS = /^[\p{L}\p{Nd}._/~ -]*$/u;
/** Order numbers, tokens and whatever else may tell of one visitor. */
const LOOKS_PERSONAL = /\d{7}|[\da-f]{16}|[\w-]{28}/i;
const PRIVATE_PLACE =
  /\/(?:auth|invite|reset|token|login|verify|account|checkout|private|password)(?:[/-]|$)/i;

/** A landing page's path when it may be shown to others, or null. Queries never are. */
export function publicPath(key: string, domain: string): string | null {
  if (!/^(?:https?:\/\/|\/(?!\/))/i.test(key)) return null;
  const url = URL.parse(key, `https://${domain}/`);
  if (!url || url.username || url.password) return null;
  const path = decoded(url.pathname);
  if (path === null || !CHARACTERS.test(path) || LOOKS_PERSONAL.test(path) || PRIVATE_PLACE.test(path)) {
    return null;
  }
  return url.host === domain ? path : url.host + path;
}

function decoded(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}
