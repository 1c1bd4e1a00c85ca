import type { HistoryEvent } from '#shared/history/history-signals.ts';

export const eventNames: Readonly<Record<HistoryEvent['kind'], string>> = {
  release: 'Release',
  page_change: 'Page edit',
  health: 'Site check',
  crawl: 'Crawl',
  rank: 'Rankings',
  ai: 'AI answers',
};

/** Whether the site itself was changed, rather than looked at. */
export function isChange({ kind }: Pick<HistoryEvent, 'kind'>): boolean {
  return kind === 'release' || kind === 'page_change';
}
