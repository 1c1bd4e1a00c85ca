// A service in a process of its own, for a test that kills it while it loads a search history.
import { saveServiceAccount } from '#daemon/auth/google-service-account.ts';
import { startService } from '#daemon/service.ts';
import { createSite } from '#daemon/sites/save-site.ts';
import { getLatestFinalDate } from '#engine/storage/warehouse/coverage.ts';
import { StandInGoogle } from '../world/google/google.ts';
import { everyDay } from '../world/google/search-console.ts';
import { Internet } from '../world/internet/internet.ts';
import { SetClock } from '../world/set-clock.ts';
import { memorySecrets } from './memory-secrets.ts';

const [dataDir, now, property] = process.argv.slice(2) as [string, string, string];
const internet = new Internet();
const google = new StandInGoogle(internet);
const search = {
  query: 'plumber geelong',
  page: 'https://northside.com.au/',
  clicks: 2,
  impressions: 10,
  position: 3,
};
google.searchConsole.properties.push({
  siteUrl: property,
  searches: everyDay('2025-01-01', now.slice(0, 10), [search]),
});
const { context } = await startService({
  dataDir,
  clock: new SetClock(now),
  secrets: memorySecrets(),
  http: { findRoute: internet.findRoute },
  dueTasks: [],
  log: { info() {}, warn: console.error, error: console.error },
});
await saveServiceAccount(context, google.accounts.serviceAccount());
const { site_uid: siteUid } = await createSite(context, {
  slug: 'northside',
  name: 'Northside Plumbing',
  domain: 'northside.com.au',
  url: 'https://northside.com.au/',
  gscProperty: property,
});
// A job tells of its changes only now and then, and by then most of the history is there.
setInterval(() => {
  if (getLatestFinalDate(context.stores.gsc, siteUid) !== null) console.log('Some days are stored.');
}, 5);
context.jobs.start('gsc_backfill', { payload: { siteUid, months: 16 }, actor: 'owner', siteUid });
