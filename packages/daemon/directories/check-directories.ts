import {
  type DirectoryProfileInput,
  listDirectoryProfiles,
  upsertDirectoryProfile,
} from '#engine/storage/workspace/directory-profiles.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { roomInAnswer } from '../server/record-size.ts';
import type { ServiceContext } from '../service-context.ts';
import { isOnline, offline } from '../site-checks/own-connection.ts';
import { requireSite } from '../sites/require-site.ts';
import { answerText, type HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { CrawlerRules } from '../sources/web/crawler-rules.ts';
import { TURNED_AWAY } from '../sources/web/is-page.ts';
import { LONGEST_ADDRESS } from '../sources/web/page-base.ts';
import { visitPage } from '../sources/web/request-page.ts';
import { visitHosts } from '../sources/web/visit-hosts.ts';
import { type Business, businessOf } from './business.ts';
import { compareListing } from './compare-listing.ts';
import { findListings, type Listing } from './find-listings.ts';

type Found = Pick<DirectoryProfileInput, 'httpStatus' | 'napMatch' | 'notes'>;

/** The window gives up after a minute. What isn't reached by then is left for the next check. */
const LONGEST_CHECK_MS = 45_000;
const MOST_LISTINGS = 50;
const LONGEST_NAME = 120;

/** Looks at a business's pages in directories: whether they are there, and say of it what is right. */
export async function checkDirectories(
  service: ServiceContext,
  { siteUid, directories }: DaemonInput<'directories.check'>,
): Promise<DaemonOutput<'directories.check'>> {
  const { http, stores } = service;
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const given = directories?.map(asListing);
  if (given && given.length > MOST_LISTINGS) {
    throw new AppError('invalid_input', `One check visits at most ${MOST_LISTINGS} listings.`, {
      field: 'directories',
    });
  }
  const signal = AbortSignal.timeout(LONGEST_CHECK_MS);
  const rules = new CrawlerRules(http, signal);
  const { names, ...facts } = businessOf(workspace, site);
  // Read only here, since its tables take some memory.
  const { isPlace } = await import('#gsc-segments/place-names.ts');
  // Everybody's listing in Belmont names "Belmont", though an owner calls a place of business so.
  const business = { ...facts, names: names.filter((name) => name === site.name || !isPlace(name)) };
  const listings = given ?? (await findListings(workspace, site, business, { http, rules, signal }));
  // The site that links to them may only be out of reach.
  if (!given && listings.length === 0 && !(await isOnline(service, signal))) throw offline();
  let checked = 0;
  const visit = async ({ name, url }: Listing) => {
    const found = await lookAt(service, url, business, rules, signal);
    if (signal.aborted) return;
    // It may have been removed meanwhile.
    requireSite(workspace, { siteUid });
    const known = listDirectoryProfiles(workspace, siteUid).find(
      ({ directory_name }) => directory_name === name,
    );
    upsertDirectoryProfile(workspace, {
      siteUid,
      directoryName: name,
      profileUrl: url,
      ...found,
      ...(known && { rating: known.rating, reviewCount: known.review_count }),
    });
    checked += 1;
  };
  const byAddress = Map.groupBy(
    new Map(listings.map((listing) => [listing.name, listing])).values(),
    ({ url }) => url,
  );
  await visitHosts([...byAddress.keys()], rules, signal, async (address) => {
    for (const listing of byAddress.get(address)!) await visit(listing);
  }).catch((error) => {
    // The time was up while a directory was left alone for a moment.
    if (error.name !== 'AbortError') throw error;
  });
  return { profiles: listDirectoryProfiles(workspace, siteUid).filter(roomInAnswer()), checked };
}

function asListing({ name, url }: Listing): Listing {
  const address = URL.parse(url.trim());
  const trimmed = name.trim();
  if (trimmed === '' || trimmed.length > LONGEST_NAME) {
    throw new AppError('invalid_input', `A directory's name has 1 to ${LONGEST_NAME} characters.`, {
      field: 'directories',
    });
  }
  if (!address || !/^https?:$/.test(address.protocol) || address.href.length > LONGEST_ADDRESS) {
    throw new AppError(
      'invalid_input',
      `The address of the listing in ${trimmed} is no web address.`,
      { field: 'directories' },
      'Copy it from the browser while the listing is open.',
    );
  }
  // Addresses are shown and stored, which is no place for a password.
  address.username = '';
  address.password = '';
  address.hash = '';
  return { name: trimmed, url: address.href };
}

async function lookAt(
  service: ServiceContext,
  url: string,
  business: Business,
  rules: CrawlerRules,
  signal: AbortSignal,
): Promise<Found> {
  try {
    const answer = await visitPage(service.http, rules, url, signal);
    if (answer) return judge(answer, business);
    return unread(`The directory's robots.txt keeps ${PRODUCT_NAME} out, or could not be read.`);
  } catch (error) {
    if (!(error instanceof HttpFailure)) throw error;
    if (error.reason !== 'blocked_by_guard' && !signal.aborted && !(await isOnline(service, signal))) {
      throw offline();
    }
    return unread(error.message);
  }
}

function judge(answer: HttpAnswer, business: Business): Found {
  const { status: httpStatus, headers, url } = answer;
  // The listing is there for people, and nothing is wrong with it. Some turn programs away without saying so.
  if (TURNED_AWAY.includes(httpStatus)) {
    return unread(`It turns programs away (HTTP ${httpStatus}).`);
  }
  const there = { httpStatus, napMatch: null };
  if (httpStatus >= 300 && httpStatus < 400)
    return { ...there, notes: 'The address leads to another web site.' };
  if (httpStatus < 200 || httpStatus > 299) return { ...there, notes: `It answers with HTTP ${httpStatus}.` };
  if (!/html|^$/i.test(headers.get('content-type') ?? '')) return { ...there, notes: 'It is no web page.' };
  const { matches, notes } = compareListing(answerText(answer), url, business);
  return { httpStatus, napMatch: matches, notes };
}

function unread(notes: string): Found {
  return { httpStatus: null, napMatch: null, notes };
}
