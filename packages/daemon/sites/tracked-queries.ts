import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import {
  deleteTrackedTarget,
  getTrackedTarget,
  listTrackedTargets,
  type TrackedTargetRow,
  updateTrackedTarget,
  upsertTrackedTarget,
} from '#engine/storage/workspace/tracked-targets.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { TrackedQuery } from '#shared/daemon-registry/outputs/tracked-queries.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { requireSite } from './require-site.ts';

const KINDS: ReadonlySet<string> = new Set<TrackedQuery['kind']>(['serp_google', 'maps_grid', 'maps_pin']);

export function listTrackedQueries(
  workspace: WorkspaceStore,
  siteUid: string,
  includePaused: boolean,
): TrackedQuery[] {
  return listTrackedTargets(workspace, siteUid, { activeOnly: !includePaused })
    .filter(isQuery)
    .map(toTrackedQuery);
}

/** Tracks each query in each kind of check. One that is tracked there already stays as it is, be it paused. */
export function trackQueries(
  workspace: WorkspaceStore,
  { siteUid, queries, kinds = ['serp_google', 'maps_grid'], ...from }: DaemonInput<'trackedQueries.add'>,
): DaemonOutput<'trackedQueries.add'> {
  const site = requireSite(workspace, { siteUid });
  const texts = new Map(queries.map((text) => [normalizeKeyword(text), text.trim().replace(/\s+/g, ' ')]));
  if (texts.has('')) throw new AppError('invalid_input', 'A tracked query needs a text.');
  const locationCode = from.locationCode ?? 0;
  const locationName = from.locationName ?? '';

  return joinWrites(workspace.db, () => {
    const tracked = trackedChecks(workspace, site);
    const answer: DaemonOutput<'trackedQueries.add'> = { added: [], existing: [] };
    for (const queryText of texts.values()) {
      for (const kind of new Set(kinds)) {
        const known = tracked.get(checkOf(site, kind, queryText, locationCode));
        if (known) {
          answer.existing.push(toTrackedQuery(known));
          continue;
        }
        const target = upsertTrackedTarget(workspace, {
          // What is tracked can move, so its key says nothing about it.
          targetKey: `query_${uuidv7()}`,
          siteUid,
          kind,
          queryText,
          locationCode,
          locationName,
          loadAio: kind === 'serp_google',
        });
        answer.added.push(toTrackedQuery(target));
      }
    }
    return answer;
  });
}

/** Pauses or resumes a query, or has it searched from another place; null means the site's own. */
export function saveTrackedQuery(
  workspace: WorkspaceStore,
  { id, active, locationCode, locationName }: DaemonInput<'trackedQueries.update'>,
): TrackedQuery {
  const target = getTrackedTarget(workspace, id);
  if (!target || !isQuery(target)) throw new AppError('not_found', 'There is no such tracked query.', { id });
  const site = requireSite(workspace, { siteUid: target.site_uid });
  const code = locationCode === undefined ? target.location_code : (locationCode ?? 0);
  const moves = code !== target.location_code;
  if (moves) {
    const there = trackedChecks(workspace, site).get(checkOf(site, target.kind, target.query_text, code));
    if (there && there.id !== id) throw new AppError('conflict', 'That query is already tracked from there.');
  }
  const updated = updateTrackedTarget(workspace, id, {
    active,
    locationCode: code,
    // The name of the place before would be wrong.
    locationName: locationName === undefined && !moves ? target.location_name : (locationName ?? ''),
  });
  return toTrackedQuery(updated!);
}

/** Answers whether there was such a query. What was observed of it stays. */
export function deleteTrackedQuery(workspace: WorkspaceStore, id: number): boolean {
  const target = getTrackedTarget(workspace, id);
  return target !== null && isQuery(target) && deleteTrackedTarget(workspace, id);
}

/** Whether a target is a query by itself, not a prompt for an assistant or one point of a map grid. */
function isQuery({ kind, grid_row }: TrackedTargetRow): boolean {
  return KINDS.has(kind) && grid_row === null;
}

function trackedChecks(workspace: WorkspaceStore, site: SiteRow): Map<string, TrackedTargetRow> {
  const targets = listTrackedTargets(workspace, site.site_uid, { activeOnly: false }).filter(isQuery);
  return new Map(
    targets.map((target) => [checkOf(site, target.kind, target.query_text, target.location_code), target]),
  );
}

/** What a paid check asks: two queries with the same one would be paid for twice. */
function checkOf(site: SiteRow, kind: string, queryText: string, locationCode: number): string {
  return `${kind} ${locationCode || site.default_location_code} ${normalizeKeyword(queryText)}`;
}

function toTrackedQuery(target: TrackedTargetRow): TrackedQuery {
  return {
    id: target.id,
    siteUid: target.site_uid,
    kind: target.kind as TrackedQuery['kind'],
    queryText: target.query_text,
    locationCode: target.location_code || null,
    locationName: target.location_name || null,
    active: target.active === 1,
    createdAt: target.created_at,
    updatedAt: target.updated_at,
  };
}
