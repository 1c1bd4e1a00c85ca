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
  const help =
    'Type each page as an address, such as /services. Put a comma between two pages, and %20 for a space in an address.';
  throw refused(text, `is no address of a page. ${help}`, field);
}

/** The path of a page that was typed, which has to be one of the site itself. */
export function requireOwnPage(site: SiteRow, typed: string, field: string): string {
  const page = requirePage(site, typed, field);
  if (page.startsWith('/')) return page;
  throw refused(inOneLine(typed), `is no page of ${site.domain}.`, field);
}

function refused(text: string, why: string, field: string): AppError {
  return new AppError('invalid_input', `“${cutText(text, 80)}” ${why}`, { field });
}
