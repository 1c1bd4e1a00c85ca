import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_6: SchemaStep = {
  version: 6,
  name: 'add release proposals from git, git scan outcomes, timeline notes and per-site holiday regions',
  up: (db) =>
    db.exec(`
      CREATE TABLE release_proposals (
        proposal_key TEXT PRIMARY KEY,
        site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
        grouping TEXT NOT NULL CHECK (grouping IN ('day', 'tag')),
        tag_name TEXT,
        deploy_ref TEXT NOT NULL,
        base_commit TEXT,
        first_commit TEXT NOT NULL,
        last_commit TEXT NOT NULL,
        release_date TEXT NOT NULL,
        commit_count INTEGER NOT NULL CHECK (commit_count >= 1),
        commits_json TEXT NOT NULL CHECK (json_valid(commits_json)),
        pages_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(pages_json)),
        changed_files INTEGER NOT NULL DEFAULT 0,
        unmapped_files INTEGER NOT NULL DEFAULT 0,
        first_seen_at TEXT NOT NULL,
        updated_at TEXT NOT NULL,
        CHECK (grouping <> 'tag' OR tag_name IS NOT NULL)
      ) STRICT;
      CREATE INDEX idx_release_proposals_site ON release_proposals (site_uid, release_date);

      CREATE TABLE release_git_scans (
        site_uid TEXT PRIMARY KEY REFERENCES sites (site_uid) ON DELETE CASCADE,
        scanned_at TEXT NOT NULL,
        outcome TEXT NOT NULL CHECK (
          outcome IN ('ok', 'no_repo', 'repo_missing', 'not_a_repo', 'no_deploy_branch', 'unreadable')
        ),
        reason TEXT,
        deploy_ref TEXT,
        head_commit TEXT,
        proposal_count INTEGER NOT NULL DEFAULT 0
      ) STRICT;

      CREATE TABLE timeline_annotations (
        id INTEGER PRIMARY KEY,
        site_uid TEXT REFERENCES sites (site_uid) ON DELETE CASCADE,
        note_date TEXT NOT NULL,
        text TEXT NOT NULL CHECK (length(text) BETWEEN 1 AND 280),
        client_visible INTEGER NOT NULL DEFAULT 0 CHECK (client_visible IN (0, 1)),
        created_by TEXT NOT NULL,
        created_at TEXT NOT NULL,
        updated_at TEXT NOT NULL
      ) STRICT;
      CREATE INDEX idx_timeline_annotations_site_date ON timeline_annotations (site_uid, note_date);

      CREATE TABLE site_holiday_regions (
        site_uid TEXT PRIMARY KEY REFERENCES sites (site_uid) ON DELETE CASCADE,
        region TEXT NOT NULL CHECK (region IN ('ACT', 'NSW', 'NT', 'QLD', 'SA', 'TAS', 'VIC', 'WA')),
        updated_at TEXT NOT NULL
      ) STRICT;
    `),
};
