import { createHash } from 'node:crypto';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import type { DispatchMode } from '#engine/storage/spend/dispatch-intents.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { notBuilt } from '#shared/errors/not-built.ts';
import { gridPoints } from './grid-points.ts';
import type { SoldNamespace } from './paid-services.ts';
import { keywordsPrice, searchPrice } from './prices.ts';
import type { KeywordsContext, PinContext, SearchContext } from './results/contexts.ts';

/** One task as it is sent, but for its tag. */
export interface PaidTask {
  /** The same for everybody who asks the same, so that nothing is bought twice. */
  cacheKey: string;
  params: Record<string, unknown>;
  estimatedMicros: number;
  /** What turns its result into observations later. */
  context: object;
}

export interface PaidPlan {
  namespace: SoldNamespace;
  mode: DispatchMode;
  tasks: PaidTask[];
}

/** At this zoom a map shows what somebody would drive to, about ten kilometres. */
const ZOOM = '13z';

/** The tasks that a payload stands for, each once. It follows from nothing else but the prices. */
export function planTasks(control: ControlStore, payload: PaidRunPayload): PaidPlan {
  const plan = planOf(control, payload);
  const tasks = new Map(plan.tasks.toReversed().map((task) => [task.cacheKey, task]));
  return { ...plan, tasks: [...tasks.values()].toReversed() };
}

function planOf(control: ControlStore, payload: PaidRunPayload): PaidPlan {
  switch (payload.kind) {
    case 'serp': {
      const { mode, queries, languageCode, loadAio, targetDomain } = payload;
      const tasks = queries.map(({ keyword, locationCode, locationName, targetId }) => {
        const params = {
          keyword: asSent(keyword),
          location_code: locationCode,
          language_code: languageCode,
          device: 'desktop',
          ...(loadAio && { load_async_ai_overview: true }),
        };
        const price = searchPrice(control, keyword, mode, loadAio);
        const context = { keyword, locationName, targetId, targetDomain, loadAio } satisfies SearchContext;
        return task('serp_organic', params, price, context);
      });
      return { namespace: 'serp_organic', mode, tasks };
    }
    case 'maps_grid': {
      const { mode, keyword, languageCode, locationId, targetCid, targetPlaceId, targetDomain } = payload;
      const tasks = gridPoints(payload).map(({ coordinate, row, col }) => {
        const params = {
          keyword: asSent(keyword),
          location_coordinate: `${coordinate},${ZOOM}`,
          language_code: languageCode,
          // An area without any such business is an answer; one from elsewhere would be none.
          search_places: false,
        };
        const business = { targetCid, targetPlaceId, targetDomain };
        const context = { keyword, locationId, coordinate, row, col, ...business } satisfies PinContext;
        return task('serp_maps', params, searchPrice(control, keyword, mode), context);
      });
      return { namespace: 'serp_maps', mode, tasks };
    }
    case 'keywords': {
      const { keywords, locationCode, languageCode } = payload;
      const params = { keywords, location_code: locationCode, language_code: languageCode };
      const context = { keywords, locationCode, languageCode } satisfies KeywordsContext;
      const tasks =
        keywords.length > 0 ? [task('kw_overview', params, keywordsPrice(keywords.length), context)] : [];
      return { namespace: 'kw_overview', mode: 'live', tasks };
    }
    default:
      throw notBuilt('this kind of paid check');
  }
}

function task(
  namespace: SoldNamespace,
  params: PaidTask['params'],
  estimatedMicros: number,
  context: object,
): PaidTask {
  const cacheKey = createHash('sha256')
    .update(JSON.stringify([namespace, params]))
    .digest('hex');
  return { cacheKey, params, estimatedMicros, context };
}

/** DataForSEO decodes what it is sent, as if it came from an address. */
function asSent(keyword: string): string {
  return keyword.replaceAll('%', '%25').replaceAll('+', '%2B');
}
