/*
 * Each address is checked for its origin first, then goes one of two ways: to a site's icon, or to
 * a file below rendererRoot. The static path is resolved before anything is read, so an address
 * that leads out of the folder is refused without touching the disk. Refusals, files and icons are
 * all built by the same function, which puts the strict policy, nosniff and no-store on them. A
 * rejection from fetchFavicon isn't caught here, so a source reports an absent icon as null.
 */
import { APP_ORIGIN } from '#shared/app-origin.ts';
import type { PageResponse } from '#shell/window/scheme.ts';
import { readStaticFile, resolveStaticAsset } from './static-file.ts';

export interface AppProtocolSources {
  /** The folder of the window's built files. */
  rendererRoot: string;
  /** Null, too, when the service is away. */
  fetchFavicon: (siteUid: string) => Promise<{ bytes: Uint8Array; contentType: string } | null>;
}

const FAVICONS = '/media/favicon/';
const SITE_UID_PATTERN = /^[a-zA-Z0-9_-]{1,80}$/;
/** A site's icon comes from its own server: nothing that can hold a script is passed on. */
const SAFE_FAVICON_TYPES = [
  'image/png',
  'image/x-icon',
  'image/vnd.microsoft.icon',
  'image/jpeg',
  'image/webp',
  'image/gif',
];
const FALLBACK_FAVICON =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" width="24" height="24">' +
  '<rect x="0.5" y="0.5" width="23" height="23" rx="5" fill="#181b21" stroke="#303540"/>' +
  '<circle cx="12" cy="12" r="5" fill="none" stroke="#98a0ae" stroke-width="1.5"/></svg>';

const STRICT_CSP = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "img-src 'self' data:",
  "font-src 'self'",
  "connect-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

/** Answers a request of the application's own scheme: the window's files, and the icons of the sites. */
export async function serveAppProtocol(address: string, sources: AppProtocolSources): Promise<PageResponse> {
  const url = URL.parse(address);
  if (!url) return refusal(400, 'Bad Request');
  // The origin property of a URL is the text "null" for a scheme of one's own, so scheme and host
  // are joined by hand. The host includes a port, so an address with a port doesn't match either.
  if (`${url.protocol}//${url.host}` !== APP_ORIGIN) return refusal(403, 'Forbidden');
  if (url.pathname.startsWith(FAVICONS)) return serveFavicon(url, sources);

  const path = resolveStaticAsset(sources.rendererRoot, url.pathname);
  if (path === null) return refusal(403, 'Forbidden');
  const file = await readStaticFile(sources.rendererRoot, path);
  return file ? response(200, file.type, file.body) : refusal(404, 'Not Found');
}

async function serveFavicon(url: URL, { fetchFavicon }: AppProtocolSources): Promise<PageResponse> {
  // The pathname is still percent-encoded and has no query: a%2Fb keeps its percent sign and fails
  // the pattern, while ?fallback=none never becomes part of the identifier.
  const siteUid = url.pathname.slice(FAVICONS.length);
  if (!SITE_UID_PATTERN.test(siteUid)) return refusal(400, 'Invalid site identifier');
  const icon = await fetchFavicon(siteUid);
  const [type = ''] = icon?.contentType.split(';') ?? [];
  // The answer carries the entry from the list, not the server's own text: "Image/PNG; q=1" is cut
  // to "Image/PNG", lowered, and goes out as "image/png".
  const safeType = SAFE_FAVICON_TYPES.find((safe) => safe === type.trim().toLowerCase());
  if (icon && icon.bytes.length > 0 && safeType) return response(200, safeType, icon.bytes);
  // With fallback=none the caller learns from the 204 that there is no usable icon, and can draw
  // something itself.
  if (url.searchParams.get('fallback') === 'none') return response(204, 'image/png', '');
  return response(200, 'image/svg+xml', FALLBACK_FAVICON);
}

function refusal(status: number, text: string): PageResponse {
  return response(status, 'text/plain; charset=utf-8', text);
}

function response(status: number, contentType: string, body: PageResponse['body']): PageResponse {
  return {
    status,
    headers: {
      'Content-Type': contentType,
      'Content-Security-Policy': STRICT_CSP,
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'no-store',
    },
    body,
  };
}
