import {
  publishPolicySchema,
  workOrderKindSchema,
  workOrderStatusSchema,
} from '#shared/daemon-registry/primitives.ts';
import {
  col,
  DOMAIN,
  oneOf,
  PAGE_INDEX,
  PAGE_URL_ABS,
  SITE_NAME,
  SITE_SLUG,
  SITE_UID,
  UNTRUSTED,
  type ViewNote,
  WO_ID,
} from './column-note.ts';

/** Work Orders and their pages. */
export const WORK_ORDER_VIEWS = {
  v_work_orders: {
    grain: 'One Work Order.',
    description:
      'Work Orders as stored, with a few columns of their site. The v_work_order_page views go into each page.',
    columns: {
      id: WO_ID,
      site_uid: SITE_UID,
      kind: col('text', oneOf(workOrderKindSchema.options)),
      title: col('text', "The Work Order's title."),
      priority_score: col('integer', 'Priority; higher comes first.'),
      playbook_slug: col('text', 'The playbook to follow.'),
      target_urls_json: col('json', 'Target URLs or paths, a JSON array.'),
      redirect_rules_json: col('json', 'Redirect rules, a JSON array of records with from, to and status.'),
      brief_md: col('text', 'The brief in Markdown; it can quote fetched data.', UNTRUSTED),
      facts_snapshot_json: col('json', 'The verified facts when the Work Order was made.'),
      acceptance_checks_json: col('json', 'Acceptance checks, a JSON array.'),
      status: col('text', oneOf(workOrderStatusSchema.options)),
      claimed_by_agent: col('text', 'The agent holding the claim.', { nullMeans: 'Not claimed.' }),
      claimed_at: col('timestamp', 'When it was claimed.', { nullMeans: 'Not claimed.' }),
      lease_expires_at: col('timestamp', 'When the claim lease ends.', { nullMeans: 'Not claimed.' }),
      branch_name: col('text', 'The submitted git branch.', { nullMeans: 'Not submitted.' }),
      commit_sha: col('text', 'The submitted commit.', { nullMeans: 'Not submitted.' }),
      pr_url: col('url', 'The pull request.', { nullMeans: 'No pull request.' }),
      claim_audit_json: col('json', 'The claim audit result.', { nullMeans: 'Not audited yet.' }),
      canary_result_json: col('json', 'The result of the live canary check, fetched from the live page.', {
        nullMeans: 'No canary has run.',
        ...UNTRUSTED,
      }),
      url_inspection_json: col('json', 'Search Console URL Inspection results.', {
        nullMeans: 'Not inspected yet.',
        ...UNTRUSTED,
      }),
      release_id: col('integer', 'The release the Work Order shipped in.', { nullMeans: 'Not released.' }),
      created_at: col('timestamp', 'When it was made.'),
      updated_at: col('timestamp', 'When it last changed.'),
      lease_token_id: col('text', 'The id of the agent token that holds the lease, never the token itself.', {
        nullMeans: 'Not leased.',
      }),
      base_commit: col('text', 'The repository commit the work started from, recorded at the lease.', {
        nullMeans: "Not leased yet, or the repository's head was unreadable.",
      }),
      scope_json: col(
        'json',
        'The files the owner allows the change to touch: a JSON array of patterns from the repository root, such as "src/pages/**". A submission that touches another file is refused.',
        { nullMeans: 'The whole repository.' },
      ),
      site_slug: SITE_SLUG,
      site_name: SITE_NAME,
      domain: DOMAIN,
      repo_path: col(
        'text',
        'The site\'s repository: a path from the home folder "~", or only the folder name when it lies elsewhere.',
        { nullMeans: 'No repository linked.' },
      ),
      publish_policy: col('text', oneOf(publishPolicySchema.options, 'How changes ship: ')),
    },
  },
  v_work_order_pages: {
    grain: 'One target page of a Work Order.',
    description:
      "Each page's open findings and latest live checks in short. v_work_order_page_evidence has them in full.",
    columns: {
      work_order_id: WO_ID,
      site_uid: SITE_UID,
      site_slug: SITE_SLUG,
      work_order_status: col('text', "The Work Order's status."),
      work_order_kind: col('text', "The Work Order's kind."),
      page_index: PAGE_INDEX,
      target_url: col('text', 'The target as written in the Work Order, a path or a URL.'),
      page_url: PAGE_URL_ABS,
      open_findings: col('integer', 'Unresolved findings on the page.'),
      open_high_findings: col('integer', 'Unresolved high-severity findings on the page.'),
      canary_passed: col('boolean', '1 when the live canary passed on this page, 0 when it failed.', {
        nullMeans: 'No canary has run against this page.',
      }),
      canary_http_status: col('integer', 'The HTTP status the canary saw.', {
        nullMeans: 'No canary on this page, or no answer.',
      }),
      canary_checked_at: col('timestamp', 'When the canary ran.', { nullMeans: 'No canary on this page.' }),
      url_inspection_verdict: col(
        'text',
        'The Search Console verdict: "PASS", "NEUTRAL", "FAIL" or "VERDICT_UNSPECIFIED".',
        { nullMeans: 'Not inspected yet, or the inspection failed.' },
      ),
    },
  },
  v_work_order_page_evidence: {
    grain: 'One piece of evidence about a target page of a Work Order.',
    description:
      'Open findings, the live canary and URL Inspection results. Filter on work_order_id and page_index.',
    columns: {
      work_order_id: WO_ID,
      site_uid: SITE_UID,
      site_slug: SITE_SLUG,
      page_index: PAGE_INDEX,
      page_url: PAGE_URL_ABS,
      evidence_kind: col('text', '"finding", "canary" or "url_inspection".'),
      item_kind: col(
        'text',
        'The kind of a finding; "passed" or "failed" for the canary; the verdict, or "error", for URL Inspection.',
      ),
      severity: col('text', '"high", "medium", "low" or "info".'),
      title: col('text', "The item's title, made from fetched data.", UNTRUSTED),
      detail: col('text', "The item's detail; it can quote fetched data.", UNTRUSTED),
      evidence_json: col('json', 'The whole evidence item.', UNTRUSTED),
      observed_at: col('timestamp', 'When it was observed.', { nullMeans: 'Not recorded.' }),
    },
  },
  v_work_order_page_queries: {
    grain: 'One search query of a target page of a Work Order.',
    description:
      "Search Console figures over the 28 days up to the site's latest collected day. Rare queries are left out, so the rows do not add up to the page's total.",
    columns: {
      work_order_id: WO_ID,
      site_uid: SITE_UID,
      site_slug: SITE_SLUG,
      page_index: PAGE_INDEX,
      page_url: PAGE_URL_ABS,
      query_text: col('text', 'The search query, as people typed it.', UNTRUSTED),
      clicks: col('integer', 'Clicks in the window.'),
      impressions: col('integer', 'Impressions in the window.'),
      avg_position: col('real', 'Average position weighted by impressions.', {
        nullMeans: 'No impressions.',
      }),
      days_with_impressions: col('integer', 'Days of the window with any data for the query.'),
      window_start: col('date', "The window's first day."),
      window_end: col('date', "The window's last day."),
    },
  },
} satisfies Record<string, ViewNote>;
