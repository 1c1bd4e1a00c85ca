import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { JobHelpers } from '../jobs/job.ts';

/** Reads the figures of a site that one outside service has had to offer since last time, and stores them. */
export interface Collector {
  /** The service as it stands in a sentence, such as "Search Console". */
  readonly name: string;
  /** Throws only when the job has to end. Whatever else goes wrong is told in what is missing. */
  collect(site: SiteRow, helpers: CollectHelpers): Promise<Collected>;
}

export interface CollectHelpers extends Pick<JobHelpers, 'service' | 'signal' | 'safePoint'> {
  /** The collection run on whose behalf it is done, which has to be one of this site. */
  runId: number;
}

/** When nothing was got and nothing is missing, the site doesn't use the service. */
export interface Collected {
  /** In a sentence, also when there was nothing new. Null when nothing could be read. */
  got: string | null;
  /** A sentence each, with the reason and, where a person can do something about it, what that is. */
  missing: string[];
}
