import { z } from 'zod';
import type { DataForSeoLogin } from '../auth/dataforseo-login.ts';
import type { ServiceContext } from '../service-context.ts';
import { accountProblem, askDataForSeo } from '../sources/dataforseo/ask-dataforseo.ts';

const DAY_MS = 86_400_000;
/** The provider names the tags of its tasks for a month. */
export const LISTED_MS = 30 * DAY_MS;
const PAGE = 1_000;
/** It answers ten such questions a minute. */
const MOST_PAGES = 8;

const listedTask = z.object({
  id: z.string(),
  cost: z.number().nullish(),
  metadata: z.object({ tag: z.string().nullish() }).nullish(),
});

export interface ListedTasks {
  byTag: Map<string, z.infer<typeof listedTask>>;
  /** Only then does it say anything that a task is missing. */
  isWhole: boolean;
}

/** What the provider took on since an instant, and what it charged for it. */
export async function listTasks(
  { http }: ServiceContext,
  login: DataForSeoLogin,
  family: string,
  { since, signal }: { since: Date; signal: AbortSignal },
): Promise<ListedTasks> {
  const byTag: ListedTasks['byTag'] = new Map();
  const window = {
    // This computer's clock may be wrong by hours.
    datetime_from: timeText(Math.max(since.getTime() - DAY_MS, Date.now() - LISTED_MS)),
    datetime_to: timeText(Date.now() + DAY_MS),
  };
  for (let page = 0; page < MOST_PAGES; page += 1) {
    const post = [{ ...window, limit: PAGE, offset: page * PAGE, sort: 'desc', include_metadata: true }];
    const { code, tasks } = await askDataForSeo(http, login, `${family}/id_list`, { post, signal });
    const answered = tasks[0];
    const problem = accountProblem(code) ?? accountProblem(answered?.status_code ?? code);
    if (problem) throw problem;
    const rows = z.array(listedTask).safeParse(answered?.result ?? null);
    // Not every family has such a list.
    if (code !== 20000 || answered?.status_code !== 20000 || !rows.success) return { byTag, isWhole: false };
    for (const row of rows.data) if (row.metadata?.tag) byTag.set(row.metadata.tag, row);
    if (rows.data.length < PAGE) return { byTag, isWhole: true };
  }
  return { byTag, isWhole: false };
}

function timeText(milliseconds: number): string {
  return `${new Date(milliseconds).toISOString().slice(0, 19).replace('T', ' ')} +00:00`;
}
