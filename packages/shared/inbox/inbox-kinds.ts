import type { TriageKind } from '../triage-kinds.ts';

interface InboxKind {
  label: string;
  /** What it means to somebody who has never met it. */
  meaning: string;
  /** The words of the entry's one primary action */
  actionLabel: string;
  /** Some data is no longer collected. */
  dataStopped: boolean;
}

/** The words for each kind of Inbox entry, wherever one is shown. */
export const INBOX_KINDS: Readonly<Record<TriageKind, InboxKind>> = {
  verdict_ready: {
    label: 'Verdict ready',
    meaning: 'A release has reached its read-back date: check whether it worked and sign off the verdict.',
    actionLabel: 'Review Verdict',
    dataStopped: false,
  },
  experiment_checkpoint: {
    label: 'Experiment ready',
    meaning:
      'Search Console has complete days on either side of a release. Compare the results with your hypothesis.',
    actionLabel: 'Review experiment',
    dataStopped: false,
  },
  site_regression: {
    label: 'Site problem',
    meaning: 'A check of the site found a problem on a page, such as an error status or a noindex tag.',
    actionLabel: 'Inspect Finding',
    dataStopped: false,
  },
  pending_receipts: {
    label: 'Results waiting',
    meaning:
      'Paid DataForSEO tasks have finished; their results can be collected for US$0 before they expire.',
    actionLabel: 'Collect Results (US$0)',
    dataStopped: false,
  },
  quick_win: {
    label: 'Quick win',
    meaning: 'A search the site already appears for could bring more clicks with a change to one page.',
    actionLabel: 'Open Quick Win',
    dataStopped: false,
  },
  freeze_active: {
    label: 'Pages frozen',
    meaning: 'Changes to some pages are on hold while a release is measured.',
    actionLabel: 'Inspect Freeze',
    dataStopped: false,
  },
  missing_auth: {
    label: 'Google not connected',
    meaning:
      'Sites have Search Console or GA4 properties but no Google sign-in is saved, so that data is not collected.',
    actionLabel: 'Connect Google',
    dataStopped: false,
  },
  site_unreachable: {
    label: 'Site not answering',
    meaning: 'The site did not answer its last check, so nothing else about it can be collected.',
    actionLabel: 'Check Site',
    dataStopped: true,
  },
  run_failed: {
    label: 'Collection failed',
    meaning: 'The latest collection run for this site failed or finished with gaps.',
    actionLabel: 'Review Run',
    dataStopped: false,
  },
  job_failed: {
    label: 'Job failed',
    meaning: 'A background job failed or was cut short, and nothing has run it again since.',
    actionLabel: 'Review Job',
    dataStopped: false,
  },
  google_auth_expired: {
    label: 'Google sign-in expired',
    meaning: 'Google refused the saved sign-in, so Search Console and GA4 have stopped collecting.',
    actionLabel: 'Reconnect Google',
    dataStopped: true,
  },
  keyring_unavailable: {
    label: 'Keyring locked',
    meaning:
      'The system keyring is locked or missing, so saved sign-ins cannot be read and collection that needs them is paused.',
    actionLabel: 'Unlock Keyring',
    dataStopped: true,
  },
  site_settings: {
    label: 'Setting to fix',
    meaning: 'A site setting, such as a property id, is not valid, so that data source is skipped.',
    actionLabel: 'Fix Setting',
    dataStopped: true,
  },
  work_order_review: {
    label: 'Work order to review',
    meaning: 'A work order was submitted, needs your input, or was abandoned.',
    actionLabel: 'Review Work Order',
    dataStopped: false,
  },
  work_order_question: {
    label: 'Agent question',
    meaning: 'An agent working on a work order has stopped and is waiting for your answer.',
    actionLabel: 'Answer Question',
    dataStopped: false,
  },
  expiring_fact: {
    label: 'Fact expiring',
    meaning: 'A verified business fact, such as a licence, expires within 30 days.',
    actionLabel: 'Renew Fact',
    dataStopped: false,
  },
  gsc_coverage: {
    label: 'Search Console gaps',
    meaning:
      'Some Search Console days are missing or were cut short, so figures for those days are incomplete.',
    actionLabel: 'Review Coverage',
    dataStopped: false,
  },
  cannibalisation: {
    label: 'Pages competing',
    meaning: 'Two or more of the site’s pages split the clicks for one search.',
    actionLabel: 'Inspect Pages',
    dataStopped: false,
  },
  crawl_issue: {
    label: 'Crawl issue',
    meaning:
      'The site crawl found the same problem on one or more pages, such as pages with no title or links that lead to an error. One entry per site and problem, with every page listed.',
    actionLabel: 'Inspect Finding',
    dataStopped: false,
  },
  link_starvation: {
    label: 'Few internal links',
    meaning: 'A page people search for has few links to it from the site’s other pages.',
    actionLabel: 'Inspect Page',
    dataStopped: false,
  },
  index_problem: {
    label: 'Not indexed',
    meaning: 'Google’s URL Inspection says a page is not indexed or has a problem.',
    actionLabel: 'Inspect Page',
    dataStopped: false,
  },
  competitor_change: {
    label: 'Competitor changed',
    meaning: 'A competitor page you track changed its title or content.',
    actionLabel: 'Inspect Change',
    dataStopped: false,
  },
  site_down: {
    label: 'Site down',
    meaning:
      'The site failed every check for at least ten minutes, so visitors and search engines cannot reach it.',
    actionLabel: 'Check Site',
    dataStopped: true,
  },
  traffic_drop: {
    label: 'Traffic dropped',
    meaning:
      'Search Console clicks or impressions fell well below the same weekdays over the previous eight weeks.',
    actionLabel: 'Inspect Drop',
    dataStopped: false,
  },
  robots_unreachable: {
    label: 'robots.txt not answering',
    meaning:
      'robots.txt failed to load on repeated checks, so search engines may hold off crawling the site.',
    actionLabel: 'Inspect robots.txt',
    dataStopped: false,
  },
  robots_disallow_all: {
    label: 'Site blocked to search engines',
    meaning: 'robots.txt now tells a search engine not to crawl any page of the site.',
    actionLabel: 'Inspect robots.txt',
    dataStopped: false,
  },
  robots_blocks_pages: {
    label: 'Pages blocked by robots.txt',
    meaning: 'A change to robots.txt now blocks pages that earned search traffic.',
    actionLabel: 'Inspect robots.txt',
    dataStopped: false,
  },
  robots_removed: {
    label: 'robots.txt removed',
    meaning: 'robots.txt now returns not found after it had rules or sitemap lines.',
    actionLabel: 'Inspect robots.txt',
    dataStopped: false,
  },
  sitemap_missing: {
    label: 'Sitemap missing',
    meaning: 'The sitemap returned not found on repeated checks.',
    actionLabel: 'Inspect Sitemap',
    dataStopped: false,
  },
  sitemap_unreachable: {
    label: 'Sitemap not answering',
    meaning: 'The sitemap failed to load on repeated checks.',
    actionLabel: 'Inspect Sitemap',
    dataStopped: false,
  },
  sitemap_invalid: {
    label: 'Sitemap unreadable',
    meaning: 'The sitemap loads, but its XML cannot be read.',
    actionLabel: 'Inspect Sitemap',
    dataStopped: false,
  },
  sitemap_collapsed: {
    label: 'Sitemap shrank',
    meaning: 'The sitemap lists far fewer URLs than it did, on repeated checks.',
    actionLabel: 'Inspect Sitemap',
    dataStopped: false,
  },
  dead_url: {
    label: 'Page with traffic gone',
    meaning: 'A page that earned search traffic now returns not found or redirects to the home page.',
    actionLabel: 'Inspect Page',
    dataStopped: false,
  },
  certificate_expiring: {
    label: 'Certificate expiring',
    meaning: 'The site’s security certificate expires soon; once it does, browsers warn visitors away.',
    actionLabel: 'Check Certificate',
    dataStopped: false,
  },
  certificate_expired: {
    label: 'Certificate expired',
    meaning: 'The site’s security certificate has expired, so browsers warn visitors away.',
    actionLabel: 'Check Certificate',
    dataStopped: false,
  },
  release_proposal: {
    label: 'Release from git?',
    meaning:
      'Commits on the site’s deploy branch look like releases. Log the ones you want changes measured against, or dismiss them. Nothing is logged for you.',
    actionLabel: 'Review Release',
    dataStopped: false,
  },
  page_changed: {
    label: 'Page changed',
    meaning:
      'Two checks found a change to a page without a matching release. Compare the evidence and log a release if you know when it went live.',
    actionLabel: 'Review changes',
    dataStopped: false,
  },
  backup_stale: {
    label: 'Backup out of date',
    meaning: 'There is no checked backup, or the newest one is older than the limit set in Settings.',
    actionLabel: 'Open Backup Settings',
    dataStopped: false,
  },
  prospect_expired: {
    label: 'Prospect date passed',
    meaning:
      'A prospect has reached the date set to decide on it. Nothing is removed: promote it, remove it, or leave it.',
    actionLabel: 'Open Prospect',
    dataStopped: false,
  },
  pagespeed_key_missing: {
    label: 'PageSpeed key needed',
    meaning: 'Google refuses PageSpeed checks sent without an API key.',
    actionLabel: 'Add PageSpeed Key',
    dataStopped: false,
  },
  spend_estimate: {
    label: 'Possible charge',
    meaning:
      'A paid DataForSEO request may have been charged but its answer never came back, so its estimate counts against the spend caps until it is settled or you clear it.',
    actionLabel: 'Review Spend',
    dataStopped: false,
  },
  live_hold: {
    label: 'Request on hold',
    meaning:
      'A live DataForSEO request may have been answered and charged but its answer never came back. It cannot be collected, so it is not sent again until its hold ends; its estimate counts until you clear it.',
    actionLabel: 'Review Spend',
    dataStopped: false,
  },
};
