import { z } from 'zod';
import { DFS_STATUS } from '#dfs/task-status.ts';
import type { DispatchIntentRow } from '#engine/storage/spend/dispatch-intents.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import type { DataForSeoLogin } from '../../auth/dataforseo-login.ts';
import type { ServiceContext } from '../../service-context.ts';
import { accountProblem, askDataForSeo } from '../../sources/dataforseo/ask-dataforseo.ts';
import { serviceOf } from '../paid-services.ts';

/** The provider names the tags of its tasks for a month, and refuses to look further back. The shortest has 28 days. */
export const LISTED_MS = 27 * DAY_MS;
/** So much of the latest may be missing. Nothing that left a moment ago is given up yet. */
const SLACK_MS = 5 * MINUTE_MS;
const PAGE = 1_000;
/** It answers ten such questions a minute. */
const MOST_PAGES = 8;
const NO_SUCH_LIST = [40400, 40402];

const listedTask = z.object({
  id: z.string(),
  cost: z.number().nullish(),
  metadata: z.object({ tag: z.string().nullish() }).nullish(),
});

export interface ListedTasks {
  byTag: Map<string, z.infer<typeof listedTask>>;
  /** Only then does it say anything that a task is missing. */
  isWhole: boolean;
  /** False for a family of services that has no such list, and never will tell. */
  isThere: boolean;
}

interface Period {
  since: Date;
  /** The time by the provider's clock, in milliseconds. This computer's is tried first. */
  now?: number;
  signal: AbortSignal;
}

/** What the provider says of the tasks of requests. It lists those of each family apart. */
export async function* listTasksOf(
  service: ServiceContext,
  login: DataForSeoLogin,
  requests: readonly DispatchIntentRow[],
  signal: AbortSignal,
): AsyncGenerator<{ intents: DispatchIntentRow[]; listed: ListedTasks }> {
  const byFamily = Map.groupBy(requests, ({ namespace }) => serviceOf(namespace)?.family);
  for (const [family, intents] of byFamily) {
    if (family === undefined) continue;
    const since = new Date(Math.min(...intents.map(({ created_at }) => Date.parse(created_at))));
    yield { intents, listed: await listTasks(service, login, family, { since, signal }) };
  }
}

/** What the provider took on since an instant, and what it charged for it. */
async function listTasks(
  service: ServiceContext,
  login: DataForSeoLogin,
  family: string,
  period: Period,
): Promise<ListedTasks> {
  const { since, now = Date.now(), signal } = period;
  const byTag: ListedTasks['byTag'] = new Map();
  const window = {
    // This computer's clock may have been wrong by hours.
    datetime_from: timeText(Math.max(Math.min(since.getTime(), now) - DAY_MS, now - LISTED_MS)),
    datetime_to: timeText(now),
  };
  for (let page = 0; page < MOST_PAGES; page += 1) {
    const post = [{ ...window, limit: PAGE, offset: page * PAGE, sort: 'desc', include_metadata: true }];
    const path = `${family}/id_list`;
    const { code, tasks, answeredAt } = await askDataForSeo(service.http, login, path, { post, signal });
    // It lists nothing of its future, and what came after the end of the period would seem never to have come.
    const isOff = answeredAt + 1_000 <= now || answeredAt > now + SLACK_MS;
    if (isOff && period.now === undefined) {
      return listTasks(service, login, family, { ...period, now: answeredAt });
    }
    const answered = tasks[0];
    const status = answered?.status_code ?? code;
    const problem = accountProblem(code) ?? accountProblem(status);
    if (problem) throw problem;
    const rows = z.array(listedTask).safeParse(answered?.result ?? null);
    const isListed = code === DFS_STATUS.OK && status === DFS_STATUS.OK;
    if (!isListed || !rows.success) {
      return { byTag, isWhole: false, isThere: !NO_SUCH_LIST.includes(status) };
    }
    for (const row of rows.data) if (row.metadata?.tag) byTag.set(row.metadata.tag, row);
    if (rows.data.length < PAGE) return { byTag, isWhole: true, isThere: true };
  }
  return { byTag, isWhole: false, isThere: true };
}

function timeText(milliseconds: number): string {
  return `${new Date(milliseconds).toISOString().slice(0, 19).replace('T', ' ')} +00:00`;
}
