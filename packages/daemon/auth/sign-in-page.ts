import type { ServerResponse } from 'node:http';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { GoogleSignInStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { GOOGLE_SOURCES } from '#shared/google-client.ts';
import { describeSignInFailure } from '#shared/google-sign-in-failures.ts';

/** What the browser shows once it is back from Google. */
export function sendPage(response: ServerResponse, status: GoogleSignInStatus): void {
  const text =
    status.state === 'complete'
      ? signedIn(status)
      : status.state === 'cancelled'
        ? 'This sign-in was cancelled.'
        : describeSignInFailure(status);
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
    // The address holds the code that Google sent.
    'referrer-policy': 'no-referrer',
    'cache-control': 'no-store',
    connection: 'close',
  });
  response.end(`<!doctype html>
<html lang="en-AU">
<meta name="viewport" content="width=device-width">
<title>${PRODUCT_NAME}</title>
<style>
  :root { color-scheme: light dark; font: 1.125rem/1.5 system-ui, sans-serif }
  body { display: grid; place-content: center; min-height: 90vh; max-width: 32rem; margin: auto }
</style>
<h1>${PRODUCT_NAME}</h1>
<p>${escapeHtml(text)}
<p>You can close this tab and go back to ${PRODUCT_NAME}.
`);
}

function signedIn({ missingScopes }: GoogleSignInStatus): string {
  const missing = GOOGLE_SOURCES.filter(({ scope }) => missingScopes.includes(scope)).map(({ name }) => name);
  if (missing.length === 0) return 'You are signed in to Google.';
  return `You are signed in to Google, but without ${missing.join(' and ')}. To add what is missing, sign in again and tick every box.`;
}

function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}
