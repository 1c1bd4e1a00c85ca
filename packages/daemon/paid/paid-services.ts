import type {
  DispatchAction,
  DispatchMode,
  DispatchNamespace,
} from '#engine/storage/spend/dispatch-intents.ts';

/** One thing that DataForSEO sells, and where it is asked for. */
export interface PaidService {
  action: DispatchAction;
  path: string;
  /** What follows the path for an answer at once. */
  live: string;
  /** The family whose list tells which tasks were really taken on. */
  family: string;
  /** For how long an answer serves everybody who asks the same. */
  keptDays: number;
}

/** What can be bought. Whatever is added here also needs a reader among the result readers. */
export const PAID_SERVICES = {
  serp_organic: {
    action: 'serp',
    path: 'serp/google/organic',
    live: 'live/advanced',
    family: 'serp',
    keptDays: 1,
  },
  serp_maps: {
    action: 'maps',
    path: 'serp/google/maps',
    live: 'live/advanced',
    family: 'serp',
    keptDays: 1,
  },
  llm_chatgpt: {
    action: 'llm_visibility',
    path: 'ai_optimization/chat_gpt/llm_scraper',
    live: 'live/advanced',
    family: 'ai_optimization',
    keptDays: 1,
  },
  llm_gemini: {
    action: 'llm_visibility',
    path: 'ai_optimization/gemini/llm_scraper',
    live: 'live/advanced',
    family: 'ai_optimization',
    keptDays: 1,
  },
  backlinks_summary: {
    action: 'backlinks',
    path: 'backlinks/summary',
    live: 'live',
    family: 'backlinks',
    keptDays: 7,
  },
  kw_overview: {
    action: 'kw',
    path: 'dataforseo_labs/google/keyword_overview',
    live: 'live',
    family: 'dataforseo_labs',
    keptDays: 60,
  },
} as const satisfies Partial<Record<DispatchNamespace, PaidService>>;

export type SoldNamespace = keyof typeof PAID_SERVICES;

export function serviceOf(namespace: DispatchNamespace): PaidService | null {
  return (PAID_SERVICES as Partial<Record<DispatchNamespace, PaidService>>)[namespace] ?? null;
}

export function endpointOf({ path, live }: PaidService, mode: DispatchMode): string {
  return `${path}/${mode === 'live' ? live : 'task_post'}`;
}
