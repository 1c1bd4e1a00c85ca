import { createHash } from 'node:crypto';
import type { DispatchMode } from '#engine/storage/spend/dispatch-intents.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { layoutName } from '../../local-maps/grid-layout.ts';
import { auditParts } from '../../prospects/audit-parts.ts';
import type { ServiceContext } from '../../service-context.ts';
import { answerCost, type BoughtBatch } from '../../visibility/bought-batches.ts';
import type { SoldNamespace } from '../paid-services.ts';
import type { TaskContexts } from '../results/task-contexts.ts';
import { gridPoints } from './grid-points.ts';
import { ANSWER_PRICE, keywordsPrice, LINKS_PRICE, searchPrice } from './prices.ts';

type Stores = Pick<ServiceContext['stores'], 'control' | 'dfs'>;

/** One task as it is sent, but for its tag. */
export interface PaidTask {
  /** The same for everybody who asks the same, so that nothing is bought twice. Each sample has its own. */
  cacheKey: string;
  /** Assistants answer differently each time, so they are asked the same more than once. From 1. */
  sampleIndex: number;
  namespace: SoldNamespace;
  params: Record<string, unknown>;
  estimatedMicros: number;
  /** What turns its result into observations later. */
  context: object;
}

export interface PaidPlan {
  mode: DispatchMode;
  tasks: PaidTask[];
  /** What answers of AI assistants are compared by, as far as it is known beforehand. */
  batch?: Omit<BoughtBatch, 'batchId' | 'cacheHits'>;
}

/**
 * At this zoom a map shows what somebody would drive to, about ten kilometres. Only what lies on it is found: the
 * provider's own zoom shows a few streets, and would miss who comes from the next suburb.
 */
const ZOOM = '13z';

/** The tasks that a payload stands for, each once. It follows from nothing else but the prices. */
export function planTasks(stores: Stores, payload: PaidRunPayload): PaidPlan {
  const plan = planOf(stores, payload);
  const tasks = new Map(
    plan.tasks.toReversed().map((task) => [`${task.cacheKey} ${task.sampleIndex}`, task]),
  );
  return { ...plan, tasks: [...tasks.values()].toReversed() };
}

function planOf(stores: Stores, payload: PaidRunPayload): PaidPlan {
  switch (payload.kind) {
    case 'serp':
      return searches(stores, payload);
    case 'maps_grid':
      return mapsGrid(stores, payload);
    case 'keywords':
      return keywordFigures(payload);
    case 'llm_visibility':
      return answers(stores, payload);
    case 'backlinks': {
      const params = { target: payload.target, include_subdomains: true };
      return { mode: 'live', tasks: [task('backlinks_summary', params, LINKS_PRICE, {})] };
    }
    case 'prospect_audit': {
      const { mode, businessName: targetName } = payload;
      const tasks = auditParts(payload).flatMap((part) => planOf(stores, part).tasks);
      return { mode, tasks: tasks.map((each) => ({ ...each, context: { ...each.context, targetName } })) };
    }
  }
}

type PayloadOf<Kind extends PaidRunPayload['kind']> = Extract<PaidRunPayload, { kind: Kind }>;

function searches(
  { control }: Stores,
  { mode, queries, languageCode, loadAio, targetDomain }: PayloadOf<'serp'>,
): PaidPlan {
  const tasks = queries.map(({ keyword, locationCode, locationName, targetId }) => {
    const params = {
      keyword: asSent(keyword),
      location_code: locationCode,
      language_code: languageCode,
      device: 'desktop',
      ...(loadAio && { load_async_ai_overview: true }),
    };
    const price = searchPrice(control, keyword, mode, loadAio);
    const place = { locationCode, locationName };
    const context = { keyword, ...place, targetId, targetDomain, loadAio };
    return task('serp_organic', params, price, context);
  });
  return { mode, tasks };
}

function mapsGrid({ control }: Stores, grid: PayloadOf<'maps_grid'>): PaidPlan {
  const { mode, keyword, languageCode, locationId, targetCid, targetPlaceId, targetDomain } = grid;
  const price = searchPrice(control, keyword, mode);
  const layout = layoutName(grid);
  const tasks = gridPoints(grid).map(({ coordinate, row, col }) => {
    const params = {
      keyword: asSent(keyword),
      location_coordinate: `${coordinate},${ZOOM}`,
      language_code: languageCode,
      // An area without any such business is an answer; one from elsewhere would be none.
      search_places: false,
    };
    const business = { targetCid, targetPlaceId, targetDomain };
    const point = { coordinate, row, col, layout };
    const context = { keyword, locationId, ...point, ...business };
    return task('serp_maps', params, price, context);
  });
  return { mode, tasks };
}

function keywordFigures({ keywords, locationCode, languageCode }: PayloadOf<'keywords'>): PaidPlan {
  if (keywords.length === 0) return { mode: 'live', tasks: [] };
  const params = { keywords, location_code: locationCode, language_code: languageCode };
  const context = { keywords, locationCode, languageCode };
  return { mode: 'live', tasks: [task('kw_overview', params, keywordsPrice(keywords.length), context)] };
}

function answers({ dfs }: Stores, payload: PayloadOf<'llm_visibility'>): PaidPlan {
  const { prompts, engines, samples, locationCode, languageCode, forceWebSearch, isCostProofRun } = payload;
  // What a sample was seen to cost holds where that is more than the price list says.
  const price = Math.max(ANSWER_PRICE, answerCost(dfs).observedUnitMicros ?? 0);
  const tasks = prompts.flatMap((prompt) =>
    engines.flatMap((engine) => {
      const params = {
        keyword: asSent(prompt),
        location_code: locationCode,
        language_code: languageCode,
        // The other assistant knows no such field, and refuses what it doesn't know.
        ...(engine === 'chatgpt' && forceWebSearch && { force_web_search: true }),
      };
      const context = { prompt, engine, locationCode };
      return Array.from({ length: samples }, (_, index) =>
        task(`llm_${engine}`, params, price, context, { sampleIndex: index + 1, isCostProofRun }),
      );
    }),
  );
  const total = prompts.length * engines.length * samples;
  const batch = { promptCount: prompts.length, expected: samples, total, languageCode, isCostProofRun };
  return { mode: 'queued', tasks, batch: { ...batch, forceWebSearch } };
}

function task<Sold extends SoldNamespace>(
  namespace: Sold,
  params: PaidTask['params'],
  estimatedMicros: number,
  context: TaskContexts[Sold],
  { sampleIndex = 1, isCostProofRun = false } = {},
): PaidTask {
  // Answers that were bought before can't be compared, so a batch takes none from the check that comes before it.
  const apart = isCostProofRun ? ['cost check'] : [];
  const cacheKey = createHash('sha256')
    .update(JSON.stringify([namespace, sameFor(params), sampleIndex, ...apart]))
    .digest('hex');
  return { cacheKey, namespace, params, estimatedMicros, context, sampleIndex };
}

/** Searches that differ only in capitals have the same results, but for the few words that mean something in capitals. */
function sameFor({ keyword, ...params }: PaidTask['params']): object {
  const isPlain = typeof keyword === 'string' && !/\b(OR|AND|AROUND)\b/.test(keyword);
  return { keyword: isPlain ? normalizeKeyword(keyword) : keyword, ...params };
}

/** DataForSEO decodes what it is sent, as if it came from an address. */
function asSent(keyword: string): string {
  return keyword.replaceAll('%', '%25').replaceAll('+', '%2B');
}
