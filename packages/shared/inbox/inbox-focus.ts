type Id = string | number;

/**
 * Names one record, field or panel of the screen that a place opens. The window marks the element that shows it with
 * the same text, and finds it by comparing whole texts: so nothing here is trimmed or encoded.
 */
export const inboxFocus = {
  experiment: (releaseId: Id, days: Id) => `experiment:${releaseId}:${days}`,
  release: (id: Id) => `release:${id}`,
  pageChanges: (day: string) => `page-changes:${day}`,
  run: (id: Id) => `run:${id}`,
  job: (id: Id) => `job:${id}`,
  workOrder: (id: Id) => `work-order:${id}`,
  fact: (key: string) => `fact:${key}`,
  setting: (field: string) => `setting:${field}`,
  page: (url: string) => `page:${url}`,
  /** One of the things that are wrong with a page. */
  finding: (title: string, pageUrl: string) => `finding:${title}@${pageUrl}`,
  /** Pages that share a search. */
  sharedSearch: (query: string) => `shared-search:${query}`,
  quickWin: (query: string, pageUrl: string) => `quick-win:${query}@${pageUrl}`,
  check: (key: string) => `check:${key}`,
  alert: (key: string) => `alert:${key}`,
  releaseProposal: (key: string) => `release-proposal:${key}`,
  prospect: (siteUid: string) => `prospect:${siteUid}`,
  digest: 'digest',
  /** The investigation, set to the two weeks of a daily briefing. */
  investigationWeek: 'investigation-week',
  alertSettings: 'alert-settings',
  googleSignIn: 'google-sign-in',
  keyring: 'keyring',
  pagespeedKey: 'pagespeed-key',
  backup: 'backup',
  spend: 'spend',
} as const;
