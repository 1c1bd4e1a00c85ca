/** The words for each kind of paid request, by the command that the spend ledger keeps. */
const REQUEST_LABELS: Readonly<Record<string, string>> = {
  kw: 'Keyword data',
  serp: 'Search results check',
  maps: 'Maps grid',
  maps_live: 'Maps grid',
  maps_queued: 'Maps grid',
  backlinks: 'Backlinks',
  backlinks_summary: 'Backlinks summary',
  backlinks_ref_domains: 'Referring domains',
  llm_visibility: 'AI visibility check',
};

export function spendRequestLabel({ command }: { command: string }): string {
  return REQUEST_LABELS[command] ?? command;
}
