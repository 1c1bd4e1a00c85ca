/*
 * Adds two partial indexes over unresolved crawl_findings, one for serious findings of other kinds
 * and one for crawl problems by rule.
 */
import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_14: SchemaStep = {
  version: 14,
  name: 'index the findings that are open, and crawl problems by their rule',
  // The rule comes from the evidence, else from the title's brackets: in '[no-h1] Missing' the
  // bracket closes at 7, so substr takes 5 characters from 2, 'no-h1'. A title starting '[]' gives
  // 'other'.
  up: (db) =>
    db.exec(`
      CREATE INDEX idx_crawl_findings_open ON crawl_findings (site_uid)
        WHERE resolved_at IS NULL AND severity IN ('high', 'medium') AND finding_kind <> 'crawl';

      -- Serves a query only where that names the rule by this very expression.
      CREATE INDEX idx_crawl_findings_rule ON crawl_findings (
        site_uid,
        CAST(coalesce(
          evidence_json ->> 'rule',
          iif(title LIKE '[%' AND instr(title, ']') > 2, substr(title, 2, instr(title, ']') - 2), 'other')
        ) AS TEXT),
        page_url,
        severity
      ) WHERE finding_kind = 'crawl' AND resolved_at IS NULL;
    `),
};
