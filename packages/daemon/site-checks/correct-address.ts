import { get } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { updateSite } from '../sites/save-site.ts';
import { withOrWithoutWww } from '../sites/site-address.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { FIRST_BYTES } from '../sources/web/is-page.ts';
import { askForHomePage } from './fetch-home-page.ts';
import { isOnline } from './own-connection.ts';

/** Nothing listens there, or a firewall swallows what is sent. Older sites may answer without encryption alone. */
const NOT_LISTENING = ['connection_failure', 'timeout'];

/**
 * Most people type an address without "www." and without a scheme, and some sites answer only with the one or without
 * encryption. Where a site that has never answered does so at such an address, it is stored as the site's. Null when
 * there is no other.
 */
export async function correctAddress(
  site: SiteRow,
  failure: HttpFailure,
  { service, signal }: Pick<JobHelpers, 'service' | 'signal'>,
): Promise<SiteRow | null> {
  if (failure.reason === 'blocked_by_guard' || hasAnswered(service, site)) return null;
  // A network that wants a sign-in first answers in the name of every site, without encryption.
  if (!(await isOnline(service, signal))) return null;
  const whyNot = async (url: string) => {
    const { answer } = await askForHomePage(service, { ...site, url }, signal, FIRST_BYTES);
    return answer instanceof HttpFailure ? answer : null;
  };
  const other = withOrWithoutWww(site.url);
  const stillNot = other && (await whyNot(other));
  if (other && !stillNot) return updateSite(service, { siteUid: site.site_uid, url: other });
  const tried = [
    { url: site.url, why: failure },
    { url: other, why: stillNot },
  ];
  for (const { url, why } of tried) {
    if (!url?.startsWith('https:') || !why || !NOT_LISTENING.includes(why.reason)) continue;
    const plain = url.replace('https:', 'http:');
    if (!(await whyNot(plain))) return updateSite(service, { siteUid: site.site_uid, url: plain });
  }
  return null;
}

/** Single checks are deleted after some days. The latest look at a site's own files is kept. */
function hasAnswered({ stores }: JobHelpers['service'], { site_uid: siteUid }: SiteRow): boolean {
  const answered = `
    SELECT 1 FROM site_checks WHERE site_uid = :siteUid AND outcome IN ('ok', 'http_status')
    UNION ALL SELECT 1 FROM site_fetches WHERE site_uid = :siteUid AND http_status IS NOT NULL LIMIT 1`;
  return get(stores.workspace.db, answered, { siteUid }) !== null;
}
