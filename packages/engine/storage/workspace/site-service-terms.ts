import { AppError } from '#shared/errors/app-error.ts';
import { all, run } from '../query.ts';
import type { WorkspaceStore } from './workspace-store.ts';

const MAX_TERM_LENGTH = 120;

/** A site's segment rules as its settings keep them, whoever wrote them. */
export type StoredSegmentation = Record<string, unknown>;

/** The names of the services a site offers, in the owner's order. */
export function getSiteServiceTerms(workspace: WorkspaceStore, siteUid: string): string[] {
  return all<{ term: string }>(
    workspace.db,
    'SELECT term FROM site_service_terms WHERE site_uid = :siteUid ORDER BY position',
    { siteUid },
  ).map((row) => row.term);
}

/**
 * Parts a site's segment rules from the service terms that older callers put among them. Terms given on their own
 * win over those; undefined leaves the stored ones as they are.
 */
export function splitServiceTerms(
  segmentation: StoredSegmentation | null | undefined,
  serviceTerms: unknown[] | null | undefined,
): { segmentation: StoredSegmentation | null | undefined; serviceTerms: unknown[] | null | undefined } {
  if (!segmentation || !Object.hasOwn(segmentation, 'service_terms')) return { segmentation, serviceTerms };
  const { service_terms: member, ...rules } = segmentation;
  const amongRules = Array.isArray(member) ? member : null;
  return {
    segmentation: Object.keys(rules).length > 0 ? rules : null,
    serviceTerms: serviceTerms === undefined ? amongRules : serviceTerms,
  };
}

/** Replaces a site's service terms, inside the caller's transaction. Only texts count, each once. */
export function writeServiceTerms(workspace: WorkspaceStore, siteUid: string, terms: unknown[] | null): void {
  run(workspace.db, 'DELETE FROM site_service_terms WHERE site_uid = :siteUid', { siteUid });
  const kept = new Map<string, string>();
  for (const given of terms ?? []) {
    const term = typeof given === 'string' ? given.trim() : '';
    if (term === '' || kept.has(term.toLowerCase())) continue;
    if ([...term].length > MAX_TERM_LENGTH) {
      throw new AppError('invalid_input', `A service term can be at most ${MAX_TERM_LENGTH} characters.`, {
        field: 'service_terms',
      });
    }
    kept.set(term.toLowerCase(), term);
  }
  [...kept.values()].forEach((term, position) => {
    run(
      workspace.db,
      'INSERT INTO site_service_terms (site_uid, position, term) VALUES (:siteUid, :position, :term)',
      { siteUid, position, term },
    );
  });
}
