import { PRODUCT_SLUG } from './brand.ts';

/** The address of the window's own pages. */
export const APP_ORIGIN = `app://${PRODUCT_SLUG}`;

export interface Sender {
  fromOurWindow: boolean;
  /** Not an embedded frame of that window. */
  mainFrame: boolean;
  url: string;
}

export function isAppUrl(url: string | null | undefined): boolean {
  return url === APP_ORIGIN || (url?.startsWith(`${APP_ORIGIN}/`) ?? false);
}

/** Whether a message may be answered at all. */
export function senderAllowed({ fromOurWindow, mainFrame, url }: Sender): boolean {
  return fromOurWindow && mainFrame && isAppUrl(url);
}
