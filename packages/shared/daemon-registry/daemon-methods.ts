/*
 * Holds the table that says, for each daemon method, how it behaves, how the activity log words
 * it, and either which agent tools answer with it or what to ask the owner for. Two builder
 * functions at the end turn a pair of flags into a row maker, and eight short constants hold the
 * resulting makers. The table is built from these once, when the module loads, and the flags-only
 * table is then derived from it. The method names come from the input schemas through a type-only
 * import, so loading this module loads no schema.
 */
import type { DaemonMethod } from './daemon-method.ts';

/**
 * The three flags are independent of each other. A method can be read-only and still be refused to
 * agents, as 'mcp.tokens.list' is, or write and still be open to them, as 'workOrders.create' is.
 * Reading one flag therefore says nothing about the other two.
 */
export interface MethodFlags {
  /** It does not change the workspace on the caller's behalf. */
  readonly readOnly: boolean;
  /** It can outlast an ordinary call: it reaches outside services, runs background work or waits. */
  readonly longRunning: boolean;
  /** Agents are refused. */
  readonly ownerOnly: boolean;
}

/**
 * The type alone does not tie its fields together; the two builders do. A row from forAll has
 * ownerOnly false, a null ask and any number of tools. A row from forOwner has ownerOnly true, an
 * ask text and no tools. A row written by hand as an object literal could break that pairing and
 * still compile, so make rows through the constants below.
 */
interface AboutMethod {
  /**
   * Rows made by the same constant share one flags object. It is frozen, because a change made
   * through one row would otherwise show in all its siblings.
   */
  readonly flags: MethodFlags;
  /**
   * What the activity log says was done; "for" and a site's name can follow. Where the answer can tell that nothing came
   * of it, or comes before the work is done, that is only what was asked for or started.
   */
  readonly did: string;
  /** Follows "Ask the owner to" when an agent is refused; null where agents may call. */
  readonly ask: string | null;
  /** The agents' tools that answer with it. */
  readonly tools: readonly string[];
}

/** What helps when a spend cap stops an agent's paid work. */
export const SPEND = 'raise the spend cap in Settings, or run it from the app';

/** Who calls when it is the workspace's owner. Agents have the role "profile". */
export const OWNER_CALLER = Object.freeze({ role: 'owner' } as const);

/** Named by what they allow: R reads, W writes, L runs long, O is for the owner only. */
const R = forAll({ readOnly: true, longRunning: false });
/**
 * Writing does not by itself shut agents out; ownerOnly stays false here. 'jobs.cancel' is such a
 * row with no tool named, while 'workOrders.create' names one. Moving a row from this constant to
 * WO is what marks it as refused to agents, and it then needs an ask text in place of its tools.
 */
const W = forAll({ readOnly: false, longRunning: false });
/**
 * For calls that change nothing but may stay open for a while. Both rows that use it, 'jobs.wait'
 * and 'workOrders.wait', name the tool "wait", so a tool name does not identify a single method.
 */
const RL = forAll({ readOnly: true, longRunning: true });
/**
 * As an example, WL('Started a crawl') gives readOnly false, longRunning true, ownerOnly false, a
 * null ask and an empty list of tools. Rows here often say "Asked for" or "Started", since the log
 * must not claim a result that the answer does not yet show.
 */
const WL = forAll({ readOnly: false, longRunning: true });
/**
 * The ask text may name the owner's next step and not the method itself: 'auth.googleProperties'
 * lists properties, but a refused agent is told "Ask the owner to choose the Google property in
 * Settings". Write it in lower case and without a full stop, so that it reads on from those
 * opening words.
 */
const RO = forOwner({ readOnly: true, longRunning: false });
/**
 * The row for 'settings.updateSpendCaps' passes SPEND as its ask text. Changing that constant
 * therefore changes this refusal as well as the advice given when a spend cap stops paid work.
 */
const WO = forOwner({ readOnly: false, longRunning: false });
/**
 * Used by 'backup.verify' alone: checking a backup leaves the workspace as it was, yet can outlast
 * an ordinary call.
 */
const RLO = forOwner({ readOnly: true, longRunning: true });
/**
 * The choice between this and WO rests on time, not on importance. 'alerts.testWebhook' is made
 * with this one and 'alerts.testDesktop' with WO, so the two differ in longRunning although both
 * send a test and both are for the owner.
 */
const WLO = forOwner({ readOnly: false, longRunning: true });

/**
 * One row for all that is said of a method: what was done, then the tools that answer with it, or what to ask the
 * owner for. What it takes and answers stands in the tables of schemas.
 */
export const DAEMON_METHODS: Readonly<Record<DaemonMethod, AboutMethod>> = Object.freeze({
  'daemon.ping': R('Asked whether the service answers'),
  'daemon.status': R("Looked at the service's status", 'status'),
  'daemon.shutdown': WO('Stopped the service', 'stop the service'),
  'triage.list': R('Looked at what needs attention'),
  'inbox.list': R('Looked at the Inbox'),
  'inbox.dismiss': WO('Dismissed an Inbox entry', 'dismiss the entry in the Inbox'),
  'inbox.snooze': WO('Snoozed an Inbox entry', 'snooze the entry in the Inbox'),
  'inbox.restore': WO('Brought back an Inbox entry', 'bring the entry back in the Inbox'),
  'sites.health': R('Looked at the health checks'),
  'portfolio.list': R('Looked at the portfolio', 'portfolio_brief'),
  'sites.list': R('Listed the sites', 'sites_find'),
  'sites.get': R('Looked at the site settings'),
  'sites.create': WO('Set up the site settings', 'add the site in the portfolio'),
  'sites.update': WO('Changed the site settings', "change the site's settings"),
  'sites.delete': WLO('Started the removal of all data', "remove the site in the site's settings"),
  'sites.purgePlan': RO('Looked at what a removal takes away', "look at the removal in the site's settings"),
  'sites.export': WLO('Started a data export', "export the site in the site's settings"),
  'sites.matchRepos': WLO(
    "Looked for the sites' code folders",
    "link the site's repository in the site's settings",
  ),
  'sites.favicon': WL('Fetched the site icon'),
  'site.timeline': R('Read the timeline'),
  'site.organicTraffic': R('Read the organic traffic', 'organic_traffic'),
  'site.weeklyDigest': RO('Looked at the weekly digest settings', 'look at the weekly digest in Settings'),
  'site.setWeeklyDigest': WO('Changed the weekly digest settings', 'set up the weekly digest in Settings'),
  'briefing.daily': R('Read the daily briefing', 'daily_brief'),
  'briefing.weekly': R('Read the weekly review', 'weekly_intelligence'),
  'site.rivalMonitor': R('Read the rival monitor', 'rival_monitor'),
  'site.learning': R('Read what earlier releases taught', 'site_learning'),
  'site.history': R('Read the history', 'site_history', 'explain_change', 'client_brief'),
  'site.watches': RO('Looked at the watchlist', 'look at the watchlist in the Inbox'),
  'site.watchSave': WO('Added to the watchlist', 'add it to the watchlist in the Inbox'),
  'site.watchRemove': WO('Took something off the watchlist', 'take it off the watchlist in the Inbox'),
  'site.experiments': RO('Looked at the release experiments', "look at the site's experiments"),
  'site.experimentSave': WO('Saved a release experiment', 'record the experiment on the release'),
  'site.opportunityReview': R(
    'Read the opportunity review',
    'next_best_action',
    'opportunity_watch',
    'weekly_review',
  ),
  'site.investigation': R('Investigated the search clicks', 'investigate_search'),
  'site.verificationTrail': R('Read the verification trail', 'verification_trail'),
  'site.pageChanges': R('Read the page changes', 'page_changes'),
  'site.competitorHistory': R('Read the competitor history', 'competitor_history'),
  'site.searchChanges': R('Read the search changes', 'search_changes'),
  'site.opportunities': R('Read the opportunities', 'impact_forecast'),
  'site.aiVisibility': R('Read the AI visibility'),
  'site.localMaps': R('Read the local and map results'),
  'releases.list': R('Looked at the releases'),
  'releases.manage': W('Logged or changed a release', 'release_manage'),
  'facts.list': R('Read the verified facts'),
  'facts.upsert': W('Saved a verified fact'),
  'proof.add': W('Added a proof item'),
  'runs.snapshot': WL('Started a free snapshot'),
  'runs.gscBackfill': WL('Started collecting Search Console history'),
  'runs.dfs': WL('Asked for a paid check', 'dfs_run'),
  'runs.runDue': WL('Started everything that is due'),
  'runs.list': R('Looked at the collection runs'),
  'jobs.list': R('Looked at the background jobs'),
  'jobs.get': R('Looked at a background job'),
  'jobs.wait': RL('Waited for a background job', 'wait'),
  'jobs.cancel': W('Asked to stop a background job'),
  'evidence.read': R('Read stored evidence', 'evidence_read'),
  'provenance.inspect': R('Looked up where a figure came from'),
  'reports.export': WL('Started a report export'),
  'reports.list': R('Looked at the exported reports'),
  'reports.preview': R('Previewed a report'),
  'import.legacy': WLO('Imported an earlier setup', 'import the earlier setup in Settings'),
  'settings.get': R('Looked at the settings'),
  'settings.updateSpendCaps': WO('Changed the spend caps', SPEND),
  'auth.status': R('Looked at the sign-ins'),
  'auth.saveGoogleServiceAccount': WO(
    'Saved a Google service account',
    'save the service account in Settings',
  ),
  'auth.saveGoogleOAuthClient': WO('Saved a Google client', 'save the Google client in Settings'),
  'auth.googleSignIn.begin': WO('Started a Google sign-in', 'sign in to Google in Settings'),
  'auth.googleSignIn.status': RO('Looked at the Google sign-in', 'look at the Google sign-in in Settings'),
  'auth.googleSignIn.cancel': WO('Cancelled the Google sign-in', 'cancel the Google sign-in in Settings'),
  'auth.googleProperties': RO('Listed the Google properties', 'choose the Google property in Settings'),
  'auth.googleCheck': RO('Checked the Google connection', 'check the Google connection in Settings'),
  'auth.saveDfsCredentials': WO('Saved the DataForSEO login', 'save the DataForSEO login in Settings'),
  'auth.clearCredentials': WO('Removed a sign-in', 'remove the sign-in in Settings'),
  'mcp.tokens.list': RO('Looked at the agent tokens', 'look at the agent tokens in Settings'),
  'mcp.tokens.create': WO('Created an agent token', 'create an agent token in Settings'),
  'mcp.tokens.revoke': WO('Revoked an agent token', 'revoke the agent token in Settings'),
  'mcp.printConfig': RO('Looked at the connection snippets', 'copy the connection snippet from Settings'),
  'playbooks.list': R('Read the playbooks'),
  'playbooks.saveAddendum': W('Saved an addition to a playbook'),
  'query.execute': R('Ran a read-only query', 'query'),
  'prospect.list': R('Looked at the prospects'),
  'prospect.audit': WL('Asked for a prospect audit', 'prospect_audit'),
  'prospect.promote': WO('Made a client site of a prospect', 'make the prospect a client site'),
  'locations.list': R('Looked at the business locations'),
  'locations.upsert': W('Saved a business location'),
  'locations.delete': W('Deleted a business location'),
  'trackedQueries.list': R('Looked at the tracked queries'),
  'trackedQueries.add': W('Added tracked queries'),
  'trackedQueries.update': W('Changed a tracked query'),
  'trackedQueries.delete': W('Deleted a tracked query'),
  'geoGrid.snapshot': R('Read a map grid'),
  'paid.confirm': WL('Confirmed a paid run', 'paid_confirm'),
  'geoGrid.run': WL('Asked for a map grid'),
  'workOrders.list': R('Looked at the Work Orders', 'work_order_list'),
  'workOrders.get': R('Read a Work Order', 'work_order_get'),
  'workOrders.create': W('Created a Work Order', 'work_order_create'),
  'workOrders.claim': W('Took, renewed or released the lease of a Work Order', 'work_order_claim'),
  'workOrders.submit': WL('Submitted a Work Order', 'work_order_submit'),
  'workOrders.bundlePr': WLO(
    'Bundled Work Orders into one pull request',
    'bundle the Work Orders into one pull request',
  ),
  'workOrders.exportBrief': W('Exported the brief of a Work Order'),
  'workOrders.confirmDeployment': WO('Confirmed a deployment', 'confirm the deployment on the Work Order'),
  'workOrders.markMerged': WO('Marked a Work Order as merged', 'mark the Work Order as merged'),
  'canary.verify': WL('Checked a live page'),
  'urlInspection.run': WL('Asked for page inspections'),
  'urlInspection.list': R('Looked at the page inspections'),
  'crawl.run': WL('Started a crawl'),
  'gbp.importCsv': W('Imported Business Profile figures'),
  'gbp.sync': WL('Asked for Business Profile figures'),
  'gbp.summary': R('Read the Business Profile figures'),
  'bing.sync': WL('Asked for Bing figures'),
  'bing.saveApiKey': WO('Saved the Bing key', 'save the Bing key in Settings'),
  'appStore.check': WL('Checked the App Store listing'),
  'directories.list': R('Looked at the directory listings'),
  'directories.check': WL('Checked the directory listings'),
  'au.validateAbn': R('Checked a business number'),
  'au.lookupAbn': WL('Looked up a business number'),
  'au.saveAbrGuid': WO(
    'Saved the Australian Business Register id',
    'save the Australian Business Register id in Settings',
  ),
  'proof.importCsv': W('Imported proof items'),
  'facts.syncFile': W('Synced the facts file'),
  'facts.saveDecision': W('Recorded a decision'),
  'facts.listDecisions': R('Read the decision log'),
  'leads.list': R('Looked at the enquiries'),
  'leads.sync': WL('Fetched new enquiries'),
  'leads.updateVerdict': WO('Recorded the outcome of an enquiry', "record the enquiry's outcome"),
  'leads.saveConfig': WO('Set up the enquiry source', 'set up the enquiry source in Settings'),
  'publishTargets.list': R('Looked at the publish targets'),
  'publishTargets.save': WO('Saved a publish target', 'save the publish target in Settings'),
  'publishTargets.delete': WO('Deleted a publish target', 'delete the publish target in Settings'),
  'reports.publish': WLO('Published a report', 'publish the report'),
  'visibility.runBatch': WL('Asked for AI answers'),
  'visibility.importManual': W('Recorded an AI answer'),
  'visibility.list': R('Read the AI answers', 'citation_history'),
  'backup.export': WLO('Started a backup', 'make a backup in Settings'),
  'backup.verify': RLO('Checked a backup', 'check the backup in Settings'),
  'backup.restore': WLO('Started restoring a backup', 'restore the backup in Settings'),
  'maintenance.compact': WLO('Compacted the databases', 'compact the databases in Settings'),
  'reports.getBranding': RO('Looked at the report branding', 'look at the report branding in Settings'),
  'reports.saveBranding': WO('Changed the report branding', 'change the report branding in Settings'),
  'activity.list': R('Read the activity log'),
  'settings.setTheme': WO('Changed the theme', 'choose the theme in Settings'),
  'enquiries.summary': R('Read the enquiry summary'),
  'reports.exportMonth': WL('Started a monthly report'),
  'reports.saveNote': W('Saved a report note'),
  'reports.publications': R('Looked at the published reports'),
  'reports.unpublish': WLO('Asked to take down a published report', 'take the published report down'),
  'workOrders.wait': RL('Waited for a Work Order', 'wait'),
  'workOrders.ask': W('Asked a question about a Work Order', 'work_order_ask'),
  'workOrders.answer': WO('Answered a question about a Work Order', 'answer the question in the Inbox'),
  'workOrders.attachPr': W('Recorded the pull request of a Work Order', 'work_order_attach_pr'),
  'workOrders.cancel': W('Cancelled a Work Order', 'work_order_cancel'),
  'workOrders.submission': R('Read the submission of a Work Order', 'work_order_submission'),
  'verification.get': R('Looked at the build verification settings'),
  'verification.set': WO(
    'Changed the build verification settings',
    "change the build verification in the site's settings",
  ),
  'facts.save': W('Recorded a fact, proof or decision', 'facts_save'),
  'alerts.list': R('Looked at the alerts'),
  'alerts.settings': R('Looked at the alert settings'),
  'alerts.saveSettings': WO('Changed the alert settings', 'change the alert settings'),
  'alerts.testWebhook': WLO('Asked for a test alert', 'send a test alert from Settings'),
  'alerts.testDesktop': WO('Asked for a test notification', 'send a test notification from Settings'),
  'alerts.digest': R('Read the alert digest'),
  'releases.proposals': R('Looked at the proposed releases'),
  'releases.scanGit': W('Looked for releases in git'),
  'releases.acceptProposal': W('Logged a proposed release'),
  'annotations.list': R('Read the timeline notes'),
  'annotations.save': W('Saved a timeline note'),
  'annotations.delete': WO('Deleted a timeline note', 'delete the note on the timeline'),
  'holidays.list': R('Looked at the public holidays'),
  'holidays.setRegion': WO('Chose the public holidays', "set the holiday region in the site's settings"),
  'holidays.add': WO('Added public holidays', "add the dates in the site's settings"),
  'holidays.remove': WO('Removed public holidays', "remove the dates in the site's settings"),
  'backup.schedule': RO('Looked at the backup schedule', 'look at the backup schedule in Settings'),
  'backup.saveSchedule': WO('Changed the backup schedule', 'set the backup schedule in Settings'),
  'workOrders.setScope': WO('Changed the allowed paths of a Work Order', "change the Work Order's scope"),
  'reports.recordPdf': WO('Saved a report as PDF', 'print the report in the app'),
  'facts.delete': WO('Deleted a verified fact', "delete the fact in the site's settings"),
  'proof.delete': WO('Deleted a proof item', "delete the proof in the site's settings"),
  'facts.deleteDecision': WO('Deleted a decision', "delete the decision in the site's settings"),
  'pagespeed.saveApiKey': WO('Saved the PageSpeed key', 'save the PageSpeed key in Settings'),
  'pagespeed.removeApiKey': WO('Removed the PageSpeed key', 'remove the PageSpeed key in Settings'),
  'spend.estimates': R('Looked at the spend estimates'),
  'spend.clearEstimate': WO('Cleared a spend estimate', 'clear the estimate in Settings'),
});

/**
 * Derived from the rows, so a flag is changed in one place only. Each value is the same frozen
 * object that the row holds, not a copy, and the keys keep the table's order. Object.fromEntries
 * types its keys as plain strings, so the cast restores the method names; it holds because the
 * entries come from a table that the compiler requires to have a row for every method.
 */
export const DAEMON_METHOD_FLAGS = Object.freeze(
  Object.fromEntries(Object.entries(DAEMON_METHODS).map(([method, { flags }]) => [method, flags])),
) as Readonly<Record<DaemonMethod, MethodFlags>>;

/** For names that come from outside: "constructor" is on every object, and no method. */
export function isDaemonMethod(name: string): name is DaemonMethod {
  // Object.hasOwn looks at the table's own keys and ignores inherited ones, which the "in"
  // operator would accept. 'sites.get' gives true; 'toString', 'Sites.get' and an empty string
  // give false. Call this before indexing the table with an outside name: once it returns true,
  // the compiler treats the name as a DaemonMethod.
  return Object.hasOwn(DAEMON_METHODS, name);
}

/**
 * Both builders have to stay function declarations. The constants above call them while the module
 * is still loading, which works because declarations are hoisted; an arrow function in a const at
 * this place would throw a ReferenceError on import. The parameter type leaves out ownerOnly,
 * since the choice of builder settles it.
 */
function forAll(kind: Omit<MethodFlags, 'ownerOnly'>) {
  // Made once per constant, outside the returned function, so that its rows share it. The spread
  // copies the two given flags first and ownerOnly comes last, so its value stands whatever the
  // argument holds.
  const flags = Object.freeze({ ...kind, ownerOnly: false });
  // Everything after the first argument is gathered into tools. 'site.history' passes three names
  // and gets a list of three; 'daemon.ping' passes none and gets an empty list, not null, so
  // readers can loop over it without a check.
  return (did: string, ...tools: string[]): AboutMethod => ({ flags, did, ask: null, tools });
}

/**
 * The returned function demands an ask text, so the compiler rejects an owner-only row that would
 * leave a refused agent without advice. It takes exactly two strings: a tool name added as a third
 * argument is a compile error too.
 */
function forOwner(kind: Omit<MethodFlags, 'ownerOnly'>) {
  const flags = Object.freeze({ ...kind, ownerOnly: true });
  // The tools list is empty because agents are refused, so none of their tools can answer with
  // such a method. For 'daemon.shutdown' the row holds "Stopped the service" for the log and "stop
  // the service" for the refusal. Keep the two in that order: both are strings, so the compiler
  // would not notice a swap.
  return (did: string, ask: string): AboutMethod => ({ flags, did, ask, tools: [] });
}
