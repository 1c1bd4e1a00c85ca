/*
 * Decides by window, frame and address whether a page is answered. Without a development server
 * senderAllowed decides alone; with one, the address may also be of that server's origin.
 */
import { isAppUrl, senderAllowed } from '#shared/app-origin.ts';
import type { Sender } from '#shell/window/bridge.ts';

/** Only the main window's own page is answered, and no frame inside it. */
export function isTrustedSender(
  { windowId, frame: { isMainFrame, url } }: Sender,
  mainWindowId: number | undefined,
  devServerUrl?: string,
): boolean {
  const fromOurWindow = windowId === mainWindowId;
  if (devServerUrl === undefined) return senderAllowed({ fromOurWindow, mainFrame: isMainFrame, url });
  return fromOurWindow && isMainFrame && isTrustedAppOrigin(url, devServerUrl);
}

function isTrustedAppOrigin(url: string, devServerUrl: string): boolean {
  if (isAppUrl(url)) return true;
  const page = URL.parse(url);
  // An address that cannot be parsed gives null, so '' fails the pattern before page! is read.
  // Origins include the port: 5174 does not match 5173.
  return /^https?:$/.test(page?.protocol ?? '') && page!.origin === URL.parse(devServerUrl)?.origin;
}
