import type { BridgeResult } from '#bridge/bridge-types.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { ownEntry } from '#shared/own-entry.ts';

/** Texts to be pasted into a coding agent. Each has it call one tool that only reads. */

type Site = Pick<BridgeResult<'portfolio.list'>['rows'][number], 'slug' | 'domain' | 'site_uid'>;

interface ExamplePrompt {
  label: string;
  /** The tool's arguments, in the order in which they are written */
  input: (site: string) => object;
  request: string;
}

const OPENER = `Use ${PRODUCT_NAME} in read-only mode.`;

export const firstPrompt = `${OPENER} Call sites_find with {} once and tell me only the number of sites found. Do not use other tools or make changes.`;

const oneSite = (site: string) => ({ site });
const fourWeeks = (site: string) => ({ site, days: 28 });
const sites = (site: string) => ({ sites: [site] });

/** Prompts by the tool that each one calls, in the order in which they are offered */
const PROMPTS = {
  sites_find: {
    label: 'Find sites',
    input: () => ({}),
    request: 'and show the available domains and site slugs.',
  },
  next_best_action: {
    label: 'Pick the next action',
    input: sites,
    request:
      'Name one priority, say why it outranks the rest, and tell me what evidence would change your choice. Respect every hold. Use saved data only and spend nothing.',
  },
  weekly_intelligence: {
    label: 'Summarise the week',
    input: sites,
    request:
      'Tell me which changes need attention this week, which can wait, and why. Give the dates, the evidence and the gaps. Stay read-only.',
  },
  site_learning: {
    label: 'Check watches and experiments',
    input: oneSite,
    request:
      'Tell me which watches changed and which experiment checkpoints are ready. Cite the watch rows and release numbers. Keep what was observed apart from what might explain it.',
  },
  rival_monitor: {
    label: 'Review rival changes',
    input: oneSite,
    request:
      'List the dated changes on competitor pages, in rankings and in AI citations. Look for stale or unmatched samples before you propose a follow-up. Use saved data only.',
  },
  site_history: {
    label: 'Compare site history',
    input: (site) => ({ site, days: 28, detail: 'summary' }),
    request:
      'Compare the two periods, with their dates, missing days and scope. Keep search clicks, AI referrals and citations apart. Say what to check next. Change nothing and spend nothing.',
  },
  opportunity_watch: {
    label: 'Recheck an opportunity',
    input: oneSite,
    request:
      'Tell me what to watch, when to look again, and the exact call for that follow-up. Do not schedule anything. Use saved data only and spend nothing.',
  },
  impact_forecast: {
    label: 'Model possible gains',
    input: oneSite,
    request:
      'Show the three click scenarios, how their rates were chosen and what was left out. Label every assumption. Use saved data only and spend nothing.',
  },
  explain_change: {
    label: 'Explain a change',
    input: fourWeeks,
    request:
      'Keep dated facts apart from possible causes, and give one way to test each explanation. Use saved data only and spend nothing.',
  },
  client_brief: {
    label: 'Draft a client update',
    input: fourWeeks,
    request:
      'Draft a short update with dates, gaps and one next check, and leave it for me to review. Do not send or publish anything. Use saved data only and spend nothing.',
  },
  weekly_review: {
    label: 'Review this week',
    input: sites,
    request:
      'Tell me what changed this week. Put one eligible page first, with its evidence and a proposed check written out. Respect freezes and leave gaps visible. Spend nothing. Do not create or change a Work Order.',
  },
  verification_trail: {
    label: 'Verify agent work',
    input: oneSite,
    request:
      'Tell me which agent fixes have deployment evidence and a live check, and the next missing step of each. Leave the decisions to me.',
  },
  competitor_history: {
    label: 'Competitor changes',
    input: oneSite,
    request:
      'Compare the saved checks of competitor pages and their rankings. Keep what was observed apart from causes. Start no new lookups.',
  },
  citation_history: {
    label: 'AI citations',
    input: oneSite,
    request:
      'Compare complete batches by engine and location. Tell me which sites gained or lost citations. Keep the prompts private and start no new checks.',
  },
  daily_brief: {
    label: 'Daily briefing',
    input: sites,
    request: 'Tell me what changed, what needs attention and which edits should wait.',
  },
  investigate_search: {
    label: 'Investigate clicks',
    input: fourWeeks,
    request:
      'Show the comparison dates, country filters and gaps. Name the pages that lost clicks, competing addresses and release freezes. Keep evidence apart from causes. Make no edits and no paid requests.',
  },
  organic_traffic: {
    label: 'Organic traffic',
    input: fourWeeks,
    request:
      'Compare sources and landing pages separately, engaged sessions included. Look at the coverage before you draw any conclusion.',
  },
  portfolio_brief: {
    label: 'Site briefing',
    input: (site) => ({ sites: [site], days: 28 }),
    request: 'List the next actions in order. Flag data gaps and respect active freezes.',
  },
  search_changes: {
    label: 'Search changes',
    input: (site) => ({ site, days: 28, limit: 5 }),
    request:
      'Compare clicks by page and by query with the previous 28 days. Flag incomplete data. Keep what was observed apart from explanations.',
  },
} satisfies Record<string, ExamplePrompt>;

export type PromptKind = keyof typeof PROMPTS;

export const PROMPT_KINDS = (Object.keys(PROMPTS) as PromptKind[]).map((value) => ({
  value,
  label: PROMPTS[value].label,
}));

/** Null for a prompt that needs a site, without one. */
export function examplePrompt(kind: string, site: string | null): string | null {
  if (kind !== 'sites_find' && site === null) return null;
  const known = ownEntry<ExamplePrompt>(PROMPTS, kind);
  const tool = known ? kind : 'search_changes';
  const { input, request } = known ?? PROMPTS.search_changes;
  const call = `Call ${tool} with ${JSON.stringify(input(site ?? ''))}`;
  return `${OPENER} ${call}${kind === 'sites_find' ? '' : '.'} ${request}`;
}

const PLAIN_NAME = /^[a-z\d][\w.-]{0,252}$/i;

/** The name that a prompt gives a site. Anything but a plain one could tell the agent more than that. */
export function siteIdentifier(site: Site | undefined): string | null {
  return [site?.slug, site?.domain, site?.site_uid].find((name) => name && PLAIN_NAME.test(name)) ?? null;
}
