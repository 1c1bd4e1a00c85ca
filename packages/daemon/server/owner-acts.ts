import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { SPEND } from '#shared/daemon-registry/spend-next-step.ts';

/** What an agent asks the owner for, in words that follow "Ask the owner to". */

const OWNER_ACTS = {
  'daemon.shutdown': 'stop the service',
  'inbox.dismiss': 'dismiss the entry in the Inbox',
  'inbox.snooze': 'snooze the entry in the Inbox',
  'inbox.restore': 'bring the entry back in the Inbox',
  'sites.create': 'add the site in the portfolio',
  'sites.update': "change the site's settings",
  'sites.delete': "remove the site in the site's settings",
  'sites.purgePlan': "look at the removal in the site's settings",
  'sites.export': "export the site in the site's settings",
  'sites.matchRepos': "link the site's repository in the site's settings",
  'site.weeklyDigest': 'look at the weekly digest in Settings',
  'site.setWeeklyDigest': 'set up the weekly digest in Settings',
  'site.watches': 'look at the watchlist in the Inbox',
  'site.watchSave': 'add it to the watchlist in the Inbox',
  'site.watchRemove': 'take it off the watchlist in the Inbox',
  'site.experiments': "look at the site's experiments",
  'site.experimentSave': 'record the experiment on the release',
  'import.legacy': 'import the earlier setup in Settings',
  'settings.updateSpendCaps': SPEND,
  'settings.setTheme': 'choose the theme in Settings',
  'auth.saveGoogleServiceAccount': 'save the service account in Settings',
  'auth.saveGoogleOAuthClient': 'save the Google client in Settings',
  'auth.googleSignIn.begin': 'sign in to Google in Settings',
  'auth.googleSignIn.status': 'look at the Google sign-in in Settings',
  'auth.googleSignIn.cancel': 'cancel the Google sign-in in Settings',
  'auth.googleProperties': 'choose the Google property in Settings',
  'auth.googleCheck': 'check the Google connection in Settings',
  'auth.saveDfsCredentials': 'save the DataForSEO login in Settings',
  'auth.clearCredentials': 'remove the sign-in in Settings',
  'mcp.tokens.list': 'look at the agent tokens in Settings',
  'mcp.tokens.create': 'create an agent token in Settings',
  'mcp.tokens.revoke': 'revoke the agent token in Settings',
  'mcp.printConfig': 'copy the connection snippet from Settings',
  'prospect.promote': 'make the prospect a client site',
  'workOrders.bundlePr': 'bundle the Work Orders into one pull request',
  'workOrders.confirmDeployment': 'confirm the deployment on the Work Order',
  'workOrders.markMerged': 'mark the Work Order as merged',
  'workOrders.answer': 'answer the question in the Inbox',
  'workOrders.setScope': "change the Work Order's scope",
  'bing.saveApiKey': 'save the Bing key in Settings',
  'au.saveAbrGuid': 'save the Australian Business Register id in Settings',
  'leads.updateVerdict': "record the enquiry's outcome",
  'leads.saveConfig': 'set up the enquiry source in Settings',
  'publishTargets.save': 'save the publish target in Settings',
  'publishTargets.delete': 'delete the publish target in Settings',
  'reports.publish': 'publish the report',
  'reports.unpublish': 'take the published report down',
  'reports.getBranding': 'look at the report branding in Settings',
  'reports.saveBranding': 'change the report branding in Settings',
  'reports.recordPdf': 'print the report in the app',
  'backup.export': 'make a backup in Settings',
  'backup.verify': 'check the backup in Settings',
  'backup.restore': 'restore the backup in Settings',
  'backup.schedule': 'look at the backup schedule in Settings',
  'backup.saveSchedule': 'set the backup schedule in Settings',
  'maintenance.compact': 'compact the databases in Settings',
  'verification.set': "change the build verification in the site's settings",
  'alerts.saveSettings': 'change the alert settings',
  'alerts.testWebhook': 'send a test alert from Settings',
  'alerts.testDesktop': 'send a test notification from Settings',
  'annotations.delete': 'delete the note on the timeline',
  'holidays.setRegion': "set the holiday region in the site's settings",
  'holidays.add': "add the dates in the site's settings",
  'holidays.remove': "remove the dates in the site's settings",
  'facts.delete': "delete the fact in the site's settings",
  'facts.deleteDecision': "delete the decision in the site's settings",
  'proof.delete': "delete the proof in the site's settings",
  'pagespeed.saveApiKey': 'save the PageSpeed key in Settings',
  'pagespeed.removeApiKey': 'remove the PageSpeed key in Settings',
  'spend.clearEstimate': 'clear the estimate in Settings',
} satisfies Partial<Record<DaemonMethod, string>>;

/** Fields that only the owner may send, in methods that agents may call. */
const OWNER_FIELD_ACTS: Readonly<Record<string, string>> = {
  outputPath: 'choose where the file is saved',
  outputDir: 'choose where the report is saved',
  endpointUrl: "set the enquiry source's address in Settings",
  forceOverrideFreeze: 'lift the freeze on these pages',
  freezeActive: 'set or lift the freeze on the release',
  scope: "set the Work Order's scope",
  // An agent's identity comes from its token.
  agentId: 'lease the Work Order to another agent',
};

export function ownerAct(method: DaemonMethod): string {
  return (OWNER_ACTS as Partial<Record<DaemonMethod, string>>)[method] ?? `call ${method}`;
}

export function ownerFieldAct(field: string): string | null {
  return Object.hasOwn(OWNER_FIELD_ACTS, field) ? OWNER_FIELD_ACTS[field]! : null;
}
