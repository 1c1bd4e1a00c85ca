import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { cutText } from '#shared/cut-text.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { pageMeant } from '#shared/page-address.ts';
import { inOneLine } from '#shared/unseen-characters.ts';

/** The page that was typed for an order or a release: a path of the site, or an address elsewhere. */
export function requirePage(site: SiteRow, typed: string, field: string): string {
  const text = inOneLine(typed);
  const page = pageMeant(site, text);
  if (page !== null) return page;
  throw new AppError(
    'invalid_input',
    text.includes(' ')
      ? `"${cutText(text, 80)}" has a blank in it. Put a comma between two pages, and %20 for a blank in an address.`
      : `“${cutText(text, 80)}” is no address of a page.`,
    { field },
  );
}
