/** Stands in every client report: it runs nothing, asks nobody for anything, and brings its own pictures and fonts. */
export const CLIENT_REPORT_CSP =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; base-uri 'none'; form-action 'none'; frame-ancestors 'none'";

/** The headers file of a static host that keeps published reports out of searches, caches and frames. */
export const PRIVATE_REPORT_HEADERS = [
  '/*',
  '  X-Robots-Tag: noindex, nofollow, noarchive',
  '  Referrer-Policy: no-referrer',
  '  Cache-Control: private, no-store, max-age=0',
  '  X-Content-Type-Options: nosniff',
  `  Content-Security-Policy: ${CLIENT_REPORT_CSP}`,
  '',
].join('\n');
