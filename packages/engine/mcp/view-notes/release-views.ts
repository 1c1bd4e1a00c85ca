import { releaseDetectionSourceSchema, releaseVerdictSchema } from '#shared/daemon-registry/primitives.ts';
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

/** Releases, logged and proposed. */
export const RELEASE_VIEWS = {
  v_releases: {
    grain: 'One logged release of a site.',
    description: 'Releases with their route freeze and their read-back verdict.',
    columns: {
      id: col('integer', 'Release id.'),
      site_uid: SITE_UID,
      release_date: col('date', 'The release day.'),
      label: col('text', "The release's label."),
      commit_sha: col('text', 'The git commit.', { nullMeans: 'Not recorded.' }),
      detection_source: col('text', oneOf(releaseDetectionSourceSchema.options)),
      issues_json: col('json', 'Linked issues, a JSON array.'),
      affected_prefixes_json: col('json', 'The URL path prefixes the release changed, a JSON array.'),
      post_crawl_read_date: col('date', 'The read-back date, on which the freeze ends too.', {
        nullMeans: 'Not set.',
      }),
      freeze_active: col('boolean', 'The route freeze is on.'),
      verdict: col('text', oneOf(releaseVerdictSchema.options), { nullMeans: 'Not judged yet.' }),
      verdict_metrics_json: col('json', 'The before-and-after figures behind the verdict.', {
        nullMeans: 'Not evaluated yet.',
      }),
      verdict_signed_at: col('timestamp', 'When the owner signed the verdict off.', {
        nullMeans: 'Not signed off.',
      }),
      notes: col('text', "The owner's notes.", { nullMeans: 'None.' }),
      verdict_is_final: col('boolean', '1 when more data will not change the read-back, 0 while it may.', {
        nullMeans: 'No read-back computed yet.',
      }),
      verdict_ready_date: col(
        'date',
        'The first day on which the verdict can be read on its full window. The Inbox shows the release from then on.',
        { nullMeans: 'Not settled yet.' },
      ),
      site_slug: SITE_SLUG,
      site_name: SITE_NAME,
      domain: DOMAIN,
    },
  },
  v_release_proposals: {
    grain: 'One range of commits that may be a release.',
    description:
      "Suggestions from the git history of sites with a linked repository. None is a release until the owner accepts it: release_manage then logs it with the range's last commit.",
    columns: {
      proposal_key: col(
        'text',
        'Names the range of commits for good. The owner accepts or dismisses it by this key; the Inbox shows all of a site\'s proposals as one entry, "release_proposals:<site_uid>".',
      ),
      site_uid: SITE_UID,
      site_slug: SITE_SLUG,
      site_name: SITE_NAME,
      grouping: col('text', '"tag" (the commits up to a tag) or "day" (the commits of one local day).'),
      tag_name: col('text', 'The tag the range ends at.', { nullMeans: 'Grouped by day.' }),
      deploy_ref: col('text', 'The deploy branch that was read.'),
      base_commit: col('text', 'The commit before the range.', {
        nullMeans: 'The range starts at the oldest commit read.',
      }),
      first_commit: col('text', "The range's first commit, in full."),
      last_commit: col('text', "The range's last commit, in full. The release is logged with it."),
      release_date: col('date', "The proposed release day, in the site's local time."),
      commit_count: col('integer', 'Commits in the range.'),
      commits_json: col(
        'json',
        'The commits: a JSON array of records with sha, date and subject. Subjects are commit messages.',
        UNTRUSTED,
      ),
      pages_json: col(
        'json',
        'The site paths that the changed source files map to with certainty, a JSON array.',
      ),
      changed_files: col('integer', 'Files changed in the range.'),
      unmapped_files: col('integer', 'Changed files that are tied to no page with certainty.'),
      first_seen_at: col('timestamp', 'When the range was first proposed.'),
      updated_at: col('timestamp', 'When the proposal was last read from git.'),
    },
  },
} satisfies Record<string, ViewNote>;
