import { z } from 'zod';
import { all, get } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { psiMetricSourceSchema } from '#shared/daemon-registry/primitives.ts';
import { phoneSpeed } from '../collect/page-speed.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { missingFor } from '../missing/missing.ts';
import { isOffline, isOnline, offline } from '../site-checks/own-connection.ts';
import { updateSite } from '../sites/save-site.ts';
import { TURNED_AWAY } from '../sources/web/is-page.ts';
import type { AuditPayload } from './audit-payload.ts';
import { readHomePage } from './home-page.ts';

const AUDIT_RUN = 'prospect';

const text = z.string().nullable().catch(null);
const figure = z.number().nullable().catch(null);

/** What is kept of a free look, and what the audit was about. Anything may be missing in what an older version kept. */
const freeLookSchema = z.object({
  /** The job that the whole audit was done by. */
  jobId: text,
  businessName: text,
  trade: text,
  locality: text,
  /** What the paid provider was asked for, if anything. */
  queries: z.array(z.string()).catch([]),
  httpStatus: figure,
  title: text,
  h1: text,
  hasText: z.boolean().catch(false),
  isUnlisted: z.boolean().catch(false),
  mayGoogleRead: z.boolean().nullable().catch(null),
  isSecure: z.boolean().nullable().catch(null),
  lcpMs: figure,
  lcpSource: psiMetricSourceSchema.nullable().catch(null),
  cls: figure,
  inpMs: figure,
});

export interface FreeLook extends z.infer<typeof freeLookSchema> {
  runId: number;
  at: string;
}

/** Looks at a prospect's site without paying anybody, and keeps what was seen. */
export async function takeFreeLook(
  site: SiteRow,
  { url, businessName, trade, locality, queries }: AuditPayload,
  helpers: JobHelpers,
): Promise<FreeLook> {
  const { service, signal, jobId } = helpers;
  const { workspace } = service.stores;
  const about = { jobId, businessName, trade, locality, queries };
  const { id: runId } = startCollectionRun(workspace, { siteUid: site.site_uid, runKind: AUDIT_RUN });
  try {
    const { problem, url: answering, ...home } = await readHomePage(url, helpers);
    const found =
      answering === url ? site : await updateSite(service, { siteUid: site.site_uid, url: answering });
    if (problem && home.mayGoogleRead === null && !(await isOnline(service, signal))) throw offline();
    helpers.safePoint();
    // Google may get in where this computer doesn't. A page that leads to another site has no speed of its own.
    const { httpStatus } = home;
    const isThere = httpStatus !== null && (httpStatus < 300 || TURNED_AWAY.includes(httpStatus));
    const measured =
      home.isSecure === false ? { ...found, url: found.url.replace(/^https:/, 'http:') } : found;
    const speed = isThere ? await phoneSpeed.collect(measured, { ...helpers, runId }) : null;
    const missing = [...(problem ? [problem] : []), ...(speed?.missing ?? [])];
    const look = { ...about, ...home, ...speedOf(workspace, runId) };
    finishCollectionRun(workspace, runId, {
      status: missing.length === 0 ? 'ok' : isThere ? 'partial' : 'failed',
      summary: { ...look, missing },
    });
  } catch (error) {
    // Neither says anything about the site.
    const reason = signal.aborted ? 'job_ended' : isOffline(error) && 'offline';
    const interrupted = reason && { interrupted_reason: reason };
    finishCollectionRun(workspace, runId, {
      status: 'failed',
      summary: { ...about, missing: [missingFor(error)], ...interrupted },
    });
    throw error;
  }
  return latestLook(workspace, site.site_uid)!;
}

/** What came of the last audit that was finished; null before the first. */
export function latestLook({ db }: WorkspaceStore, siteUid: string): FreeLook | null {
  const run = get<{ id: number; finished_at: string; summary_json: string }>(
    db,
    `SELECT id, finished_at, summary_json FROM collection_runs
     WHERE site_uid = :siteUid AND run_kind = '${AUDIT_RUN}' AND status <> 'running'
       AND summary_json ->> '$.interrupted_reason' IS NULL
     ORDER BY started_at DESC, id DESC LIMIT 1`,
    { siteUid },
  );
  return (
    run && { ...freeLookSchema.parse(safeJsonObject(run.summary_json)), runId: run.id, at: run.finished_at }
  );
}

function speedOf({ db }: WorkspaceStore, runId: number) {
  const figures = all<{ key: string; value: number | null; source: string | null }>(
    db,
    `SELECT metric_key AS key, value_num AS value, provenance_json ->> '$.source' AS source
     FROM metric_observations WHERE run_id = :runId AND source = 'psi'`,
    { runId },
  );
  const of = (key: string) => figures.find((each) => each.key === `mobile_${key}`);
  return {
    lcpMs: of('lcp_ms')?.value ?? null,
    lcpSource: of('lcp_ms')?.source ?? null,
    cls: of('cls')?.value ?? null,
    inpMs: of('inp_ms')?.value ?? null,
  };
}
