import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { type Missing, missingFor } from '../missing/missing.ts';
import type { CheckHelpers } from '../site-checks/check-site.ts';
import { isOnline, offline } from '../site-checks/own-connection.ts';
import { type SourceSetting, saveFault } from '../sites/faulty-settings.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { saveSourceResult } from './source-result.ts';

/** An outside service that has figures of a site. */
export interface Source {
  /** As it stands in a sentence, such as "Search Console". */
  readonly name: string;
  readonly setting: SourceSetting;
}

/** Reads the figures of a site that a source has had to offer since last time, and stores them. */
export interface Collector extends Source {
  /**
   * Throws only when the job has to end, or this computer is offline, which says nothing about the source. Whatever else
   * goes wrong is told in what is missing.
   */
  collect(site: SiteRow, helpers: CollectHelpers): Promise<Collected>;
}

export type CollectHelpers = CheckHelpers & Pick<JobHelpers, 'safePoint'>;

/** When nothing was got and nothing is missing, the site doesn't use the service. */
export interface Collected {
  /** In a sentence, also when there was nothing new. Null when nothing could be read. */
  got: string | null;
  missing: Missing[];
  /** Whether any of it was new. When left out, whatever was got is. */
  isNews?: boolean;
  /** What kept it from going on, where something did. A pause when Google's limit is used up. */
  stoppedBy?: AppError | undefined;
}

/** A collector that tells its failures instead of throwing them, and has what came of it remembered. */
export function collector(source: Source, collect: Collector['collect']): Collector {
  async function collectOf(asked: SiteRow, helpers: CollectHelpers): Promise<Collected> {
    const { service, signal, runId } = helpers;
    const { workspace } = service.stores;
    // Other sources were asked before, which can take minutes, and its settings may have changed since.
    const site = getSite(workspace, asked.site_uid) ?? asked;
    const collected = await collect(site, helpers).catch((error): Collected => {
      if (signal.aborted) throw error;
      // Its reason is told, but that says too little to find a fault of ours by.
      if (toPlainAppError(error).code === 'internal') {
        service.log.error(`Collecting from ${source.name} failed.`, error);
      }
      return { got: null, missing: [missingFor(error)], stoppedBy: stopOf(error) };
    });
    const isLost = collected.stoppedBy instanceof HttpFailure;
    if (isLost && !(await isOnline(service, signal))) throw offline();
    const after = getSite(workspace, site.site_uid);
    // Whoever has changed what is asked about meanwhile wants the figures of that.
    if (after && after[source.setting] !== site[source.setting]) return collectOf(after, helpers);
    saveSourceResult(service, site, source, collected, runId);
    const isFaulty = collected.stoppedBy?.details.field === source.setting;
    const fault = isFaulty ? collected.stoppedBy! : null;
    saveFault(workspace, site, source.setting, fault);
    return collected;
  }
  return { ...source, collect: collectOf };
}

export function stopOf(error: unknown): AppError {
  return error instanceof AppError ? error : toPlainAppError(error);
}
