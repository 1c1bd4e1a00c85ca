import { AppError } from '#shared/errors/app-error.ts';

const REFUSED = 'Only valid https:// links without embedded credentials may be opened externally.';

/** Opens a link in the system's browser, the page's one way out. What it may not open is refused. */
export async function openExternalChecked(url: string, open: (url: string) => Promise<void>): Promise<void> {
  const link = url.trim();
  if (!externalLinkAllowed(link)) throw new AppError('forbidden', REFUSED);
  await open(link);
}

function externalLinkAllowed(link: string): boolean {
  // A URL parser would quietly drop these.
  if (/[\s\u0000-\u001f\u007f]/.test(link) || !/^https:\/\//i.test(link)) return false;
  const url = URL.parse(link);
  return url !== null && url.hostname !== '' && url.username === '' && url.password === '';
}
