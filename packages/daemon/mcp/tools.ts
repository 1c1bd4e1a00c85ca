import { USUAL_LEASE_HOURS } from '#engine/storage/workspace/work-order-claims.ts';
import type { AgentTool } from './agent-tool.ts';
import { citationHistory } from './tools/citation-history.ts';
import { clientBrief } from './tools/client-brief.ts';
import { explainChange } from './tools/explain-change.ts';
import { impactForecast } from './tools/impact-forecast.ts';
import { nextBestAction } from './tools/next-best-action.ts';
import { opportunityWatch } from './tools/opportunity-watch.ts';
import { portfolioBrief } from './tools/portfolio-brief.ts';
import { siteHistory } from './tools/site-history.ts';
import { sitesFind } from './tools/sites-find.ts';
import { wait } from './tools/wait.ts';
import { weeklyReview } from './tools/weekly-review.ts';
import { workOrderGet } from './tools/work-order-get.ts';
import { workOrderList } from './tools/work-order-list.ts';

/** All that agents can do, by the names that the instructions use. */
export const TOOLS: Readonly<Record<string, AgentTool>> = {
  sites_find: sitesFind,
  portfolio_brief: portfolioBrief,
  daily_brief: {
    about:
      'What changed lately on the sites, what needs attention and which edits should wait. For sites that are down or closed to Google, see portfolio_brief.',
    method: 'briefing.daily',
  },
  weekly_intelligence: {
    about: 'The last complete week of the sites against the week before, with what to look at next.',
    method: 'briefing.weekly',
  },
  weekly_review: weeklyReview,
  next_best_action: nextBestAction,
  opportunity_watch: opportunityWatch,
  search_changes: {
    about:
      'The pages and searches whose Google clicks changed most since the period before, with the totals of both periods. Those whose clicks hardly changed are left out, however many they have.',
    method: 'site.searchChanges',
  },
  investigate_search: {
    about:
      'Which pages and searches lost Google clicks, with competing pages, releases, freezes and an estimate of what the loss is made of. For sites that are down or closed to Google, see explain_change.',
    method: 'site.investigation',
  },
  organic_traffic: {
    about: 'Visits from organic search in Analytics, by source and by landing page.',
    method: 'site.organicTraffic',
  },
  site_history: siteHistory,
  explain_change: explainChange,
  client_brief: clientBrief,
  impact_forecast: impactForecast,
  site_learning: {
    about: "The site's watches and the checkpoints of its release experiments.",
    method: 'site.learning',
  },
  rival_monitor: {
    about: "Changes of competitors' pages, beside the rankings and AI citations of the same time.",
    method: 'site.rivalMonitor',
  },
  competitor_history: {
    about: "Saved checks of competitors' pages, with what changed between them.",
    method: 'site.competitorHistory',
  },
  citation_history: citationHistory,
  page_changes: {
    about: "Edits seen on the site's pages, around its releases and beside them.",
    method: 'site.pageChanges',
  },
  verification_trail: {
    about: 'How far each Work Order has come: submitted, merged, deployed, live, measured, signed off.',
    method: 'site.verificationTrail',
  },
  query: {
    about:
      'Runs one read-only SQL SELECT (SQLite) over the curated views. Read the schema resource for their columns. Go on with nextCursor as cursor.',
    method: 'query.execute',
  },
  evidence_read: {
    about: 'Reads a stretch of a stored page or answer by its digest. Go on with nextCursor as cursor.',
    method: 'evidence.read',
  },
  status: {
    about: "The service's own state. For the sites use portfolio_brief, and to wait for something use wait.",
    method: 'daemon.status',
  },
  wait,
  work_order_list: workOrderList,
  work_order_get: workOrderGet,
  work_order_submission: {
    about: "What became of a Work Order's submission, with its questions and its lease.",
    method: 'workOrders.submission',
  },

  work_order_create: {
    about:
      'Creates a Work Order, once the owner has agreed to it. Any agent can claim it from then on: there are no drafts.',
    method: 'workOrders.create',
  },
  work_order_claim: {
    about: `Takes a Work Order under a lease of ${USUAL_LEASE_HOURS} hours, renews the lease or gives it back.`,
    method: 'workOrders.claim',
  },
  work_order_submit: {
    about:
      "Submits the branch or commit with a short summary or, where the package says auditOnly, the whole new text of the pages as the summary, ready to paste. The check runs by itself: wait for it. Leave canaryUrl out unless it lies on the site's own domain or below it: other previews go unchecked.",
    method: 'workOrders.submit',
  },
  work_order_ask: { about: "Puts a question in the owner's Inbox.", method: 'workOrders.ask' },
  work_order_attach_pr: {
    about: 'Records the pull request of a Work Order.',
    method: 'workOrders.attachPr',
  },
  work_order_cancel: {
    about:
      'Ends a Work Order for good, for everybody. Only when the owner wants that: to hand it back, use work_order_claim with the action "release".',
    method: 'workOrders.cancel',
  },
  facts_save: {
    about:
      'Records a fact, a proof item or a decision with its source. Only what the owner confirms grounds a claim.',
    method: 'facts.save',
  },
  release_manage: { about: 'Logs a release, or evaluates its verdict.', method: 'releases.manage' },
  dfs_run: {
    about:
      'Tells the price of a paid check of rankings, maps, keywords or AI answers. Nothing is bought until that price is confirmed.',
    method: 'runs.dfs',
  },
  paid_confirm: {
    about: 'Buys exactly what a price preview showed, once. Needs its previewId; the spend caps hold.',
    method: 'paid.confirm',
  },
  prospect_audit: {
    about:
      'Tells the price of an audit of the site of a possible client. Nothing is looked at until that price is confirmed.',
    method: 'prospect.audit',
  },
};
