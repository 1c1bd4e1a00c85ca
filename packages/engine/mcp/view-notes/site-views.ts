import {
  cadenceModeSchema,
  clientGroupSchema,
  publishPolicySchema,
} from '#shared/daemon-registry/primitives.ts';
import {
  col,
  DOMAIN,
  oneOf,
  SITE_NAME,
  SITE_SLUG,
  SITE_UID,
  UNTRUSTED,
  type ViewNote,
} from './column-note.ts';

/** Sites, and what needs attention on them. */
export const SITE_VIEWS = {
  v_sites: {
    grain: 'One site.',
    description: 'Every site of the workspace, with its settings and live counts.',
    columns: {
      site_uid: SITE_UID,
      slug: SITE_SLUG,
      name: SITE_NAME,
      client_group: col('text', oneOf(clientGroupSchema.options)),
      tags_json: col('json', "The owner's tags, a JSON array of texts."),
      domain: DOMAIN,
      url: col('url', "The site's home page."),
      sitemap_url: col('url', 'The sitemap.', { nullMeans: 'No sitemap set.' }),
      legacy_folder: col(
        'text',
        'The folder of an older setup that the site was imported from: its name, or a path from the home folder "~".',
        { nullMeans: 'Not imported.' },
      ),
      prospect_expires_at: col(
        'timestamp',
        'By when to decide on a prospect. Once it passes, the Inbox says so; nothing is removed.',
        { nullMeans: 'Not a prospect, or no date set.' },
      ),
      has_gbp: col('boolean', 'The business has a Google Business Profile.'),
      has_local_grid: col('boolean', 'A Maps rank grid is tracked.'),
      has_repo: col('boolean', 'A code repository is linked.'),
      app_store_id: col('text', 'The App Store id of an app site.', { nullMeans: 'Not an app site.' }),
      linked_aso_slug: col('text', 'The slug of the linked App Store optimisation entry.', {
        nullMeans: 'None linked.',
      }),
      cadence_mode: col('text', oneOf(cadenceModeSchema.options)),
      repo_path: col(
        'text',
        'The linked repository: a path from the home folder "~", or only the folder name when it lies elsewhere.',
        { nullMeans: 'No repository linked.' },
      ),
      app_subdir: col('text', "The app's folder inside the repository.", {
        nullMeans: 'The repository root.',
      }),
      framework: col('text', "The site's framework.", { nullMeans: 'Not detected.' }),
      publish_policy: col('text', oneOf(publishPolicySchema.options, 'How changes ship: ')),
      build_config_json: col('json', 'Build settings, a JSON object.'),
      gsc_property: col('text', 'The Search Console property.', { nullMeans: 'Not linked.' }),
      ga4_property_id: col('text', 'The GA4 property id.', { nullMeans: 'Not linked.' }),
      bing_site_url: col('url', 'The Bing Webmaster Tools site.', { nullMeans: 'Not linked.' }),
      cloudflare_zone_id: col('text', 'The Cloudflare zone id.', { nullMeans: 'Not linked.' }),
      country_code: col('text', 'Two-letter country code.', { nullMeans: 'Not set.' }),
      default_location_code: col('integer', 'The DataForSEO location used by default; 2036 is Australia.'),
      language_code: col('text', 'Language code, such as "en".'),
      brand_exclude_regex: col(
        'text',
        'What marks a search query as a brand query: names with commas between them, or a regular expression.',
        { nullMeans: 'Not set.' },
      ),
      brand_exclude_flags: col('text', 'The flags of that expression.'),
      key_events_json: col('json', 'The GA4 key events that count as leads, a JSON array.'),
      gsc_segmentation_json: col('json', 'The rules that sort search queries into segments.', {
        nullMeans: 'The default rules.',
      }),
      gsc_ruleset_hash: col('text', 'Hash of the segment rules in use.', {
        nullMeans: 'Queries not classified yet.',
      }),
      monthly_budget_micros: col(
        'integer',
        "The site's monthly cap on DataForSEO spend, in micro-dollars (1,000,000 is US$1). 0 allows no paid checks.",
        { nullMeans: 'No site cap: only the per-run and daily workspace caps apply.' },
      ),
      created_at: col('timestamp', 'When the site was added.'),
      updated_at: col('timestamp', 'When its settings last changed.'),
      time_zone: col(
        'text',
        "The site's IANA time zone. Its enquiry periods, report months, release days and digest days follow it.",
        { nullMeans: "The workspace's time zone applies." },
      ),
      last_run_at: col('timestamp', 'Start of the latest collection run.', {
        nullMeans: 'No collection has run.',
      }),
      active_freeze_count: col('integer', 'Releases whose route freeze is on.'),
      active_freeze_until: col('date', 'The latest read-back date among the active freezes.', {
        nullMeans: 'No active freeze.',
      }),
      open_work_orders: col('integer', 'Work Orders not yet merged, live, abandoned or cancelled.'),
      open_high_findings: col('integer', 'Unresolved high-severity findings.'),
    },
  },
  v_triage_inbox: {
    grain: 'One thing that needs attention.',
    description:
      'The Inbox across all sites: verdicts to sign, active route freezes, open findings, Work Orders to review and verified facts that expire within 30 days. Alerts, failed jobs and sign-ins are missing: portfolio_brief tells all that is urgent on a site. It leaves out what the owner dismissed or snoozed, but never a site that cannot be collected.',
    columns: {
      triage_id: col(
        'text',
        'Names the condition for good, across restarts and restores: "verdict:" or "freeze:" and the release id, "wo:" and the Work Order id, "fact:" with the site and the fact key, or a finding key. Crawl problems share one key for each site and rule, "finding:<site>:crawl:<rule>". Parts of a finding key can come from fetched data.',
        UNTRUSTED,
      ),
      severity: col('text', '"high", "medium" or "info".'),
      kind: col(
        'text',
        '"verdict_ready", "freeze_active", "quick_win", "site_unreachable", "site_settings", "gsc_coverage", "cannibalisation", "crawl_issue", "link_starvation", "index_problem", "competitor_change", "site_regression", "work_order_review" or "expiring_fact".',
      ),
      site_uid: SITE_UID,
      site_slug: SITE_SLUG,
      site_name: SITE_NAME,
      title: col('text', "The item's title; finding titles are made from fetched data.", UNTRUSTED),
      detail: col('text', "The item's detail; finding details can quote fetched data.", UNTRUSTED),
      due_date: col('date', 'When the item is due.', { nullMeans: 'No due date.' }),
      action_label: col('text', 'The suggested next action.'),
      occurrence: col(
        'text',
        'Tells apart the times at which the condition arose: a first-seen time, a status or an expiry date. For crawl problems it is the number of pages affected; what the owner dismissed or snoozed comes back when that number grows.',
        {
          nullMeans:
            'The item has no separate occurrences: it is the same item for as long as its record exists.',
        },
      ),
      focus: col(
        'text',
        'The record that the desktop application brings into view, such as "release:12", "fact:abn" or "check:answering". It can hold fetched text, such as a query.',
        { nullMeans: 'No single record to bring into view.', ...UNTRUSTED },
      ),
    },
  },
} satisfies Record<string, ViewNote>;
