import type { BridgeAnswer, BridgeCall, BridgeRequest } from '#bridge/bridge-types.ts';
import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

type SharedName = BridgeCall & DaemonMethod;

/** The calls whose method of the same name answers what the window may see, and takes what it sends. */
type Forwardable = {
  [Name in SharedName]: [BridgeRequest<Name>, DaemonOutput<Name>] extends [
    DaemonInput<Name>,
    BridgeAnswer<Name>,
  ]
    ? Name
    : never;
}[SharedName];

/** As above, but taking nothing: such a method refuses even an empty record. */
type ForwardableWithoutInput = {
  [Name in SharedName]: [undefined, DaemonOutput<Name>] extends [DaemonInput<Name>, BridgeAnswer<Name>]
    ? Name
    : never;
}[SharedName];

const WITH_INPUT = [
  'alerts.digest',
  'alerts.list',
  'alerts.saveSettings',
  'annotations.delete',
  'annotations.list',
  'annotations.save',
  'au.validateAbn',
  'backup.saveSchedule',
  'bing.sync',
  'briefing.daily',
  'briefing.weekly',
  'enquiries.summary',
  'facts.delete',
  'facts.deleteDecision',
  'facts.syncFile',
  'gbp.importCsv',
  'gbp.summary',
  'gbp.sync',
  'geoGrid.snapshot',
  'holidays.add',
  'holidays.list',
  'holidays.remove',
  'holidays.setRegion',
  'inbox.dismiss',
  'inbox.list',
  'inbox.restore',
  'inbox.snooze',
  'jobs.cancel',
  'leads.list',
  'leads.updateVerdict',
  'proof.delete',
  'proof.importCsv',
  'publishTargets.delete',
  'releases.proposals',
  'releases.scanGit',
  'reports.getBranding',
  'reports.publish',
  'reports.saveBranding',
  'reports.saveNote',
  'reports.unpublish',
  'settings.setTheme',
  'site.competitorHistory',
  'site.experimentSave',
  'site.experiments',
  'site.history',
  'site.investigation',
  'site.opportunityReview',
  'site.organicTraffic',
  'site.pageChanges',
  'site.rivalMonitor',
  'site.setWeeklyDigest',
  'site.verificationTrail',
  'site.watchRemove',
  'site.watchSave',
  'site.watches',
  'site.weeklyDigest',
  'sites.health',
  'sites.purgePlan',
  'spend.clearEstimate',
  'trackedQueries.add',
  'trackedQueries.delete',
  'trackedQueries.list',
  'trackedQueries.update',
  'verification.get',
  'verification.set',
  'visibility.importManual',
  'visibility.list',
  'workOrders.confirmDeployment',
  'workOrders.exportBrief',
] as const satisfies readonly Forwardable[];

const WITHOUT_INPUT = [
  'alerts.settings',
  'alerts.testDesktop',
  'alerts.testWebhook',
  'backup.schedule',
  'pagespeed.removeApiKey',
  'publishTargets.list',
  'spend.estimates',
] as const satisfies readonly ForwardableWithoutInput[];

/** Where waiting differs from the connector's own rule. */
const TIMEOUTS_MS: { [Name in SharedName]?: number } = {
  'alerts.testDesktop': 60_000,
  // The service itself waits up to a minute for the other end.
  'alerts.testWebhook': 90_000,
  // Long histories of many sites, on a slow disk.
  'releases.scanGit': 600_000,
};

type Forwarded = (typeof WITH_INPUT)[number] | (typeof WITHOUT_INPUT)[number];

/** The calls that go to the service as they are. The dispatcher keeps back what the contract doesn't name. */
export function forwardedHandlers(daemon: Daemon): Pick<AppHandlers, Forwarded> {
  const forward = (name: Forwarded, input?: unknown) =>
    daemon.call(name, input as DaemonInput<Forwarded>, TIMEOUTS_MS[name]);
  return Object.fromEntries([
    ...WITH_INPUT.map((name) => [name, (input: unknown) => forward(name, input)]),
    ...WITHOUT_INPUT.map((name) => [name, () => forward(name)]),
  ]);
}
