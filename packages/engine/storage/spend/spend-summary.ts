import { safeMicros } from '#dfs/micros.ts';
import { utcDay, utcMonth } from '#shared/stored-time.ts';
import { get } from '../query.ts';
import type { DfsStore } from './dfs-store.ts';
import { DEFAULT_DAILY_CAP_MICROS } from './reserve-spend.ts';
import { monthSpendMicros, todaySpendMicros } from './spend-sums.ts';

export interface SpendSummary extends Holdings {
  day_utc: string;
  month_utc: string;
  today_micros: number;
  daily_cap_micros: number;
  daily_headroom_micros: number;
  month_total_micros: number;
}

interface Holdings {
  pending_tasks: number;
  ambiguous_tasks: number;
  cached_entries: number;
  cached_keywords: number;
}

export function spendSummary(spend: DfsStore, dailyCapMicros = DEFAULT_DAILY_CAP_MICROS): SpendSummary {
  const now = new Date();
  const today = todaySpendMicros(spend, utcDay(now));
  const holdings = get<Holdings>(
    spend.db,
    `SELECT
       (SELECT count(*) FROM dfs_pending_tasks WHERE status = 'submitted') AS pending_tasks,
       (SELECT count(*) FROM dfs_pending_tasks WHERE status = 'ambiguous') AS ambiguous_tasks,
       (SELECT count(*) FROM dfs_cache) AS cached_entries,
       (SELECT count(*) FROM dfs_keyword_metrics) AS cached_keywords`,
  )!;
  return {
    day_utc: utcDay(now),
    month_utc: utcMonth(now),
    today_micros: today,
    daily_cap_micros: dailyCapMicros,
    daily_headroom_micros: Math.max(0, safeMicros(dailyCapMicros) - today),
    month_total_micros: monthSpendMicros(spend, utcMonth(now)),
    ...holdings,
  };
}
