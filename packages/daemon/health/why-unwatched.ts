import { get } from '#engine/storage/query.ts';
import type { ServiceContext } from '../service-context.ts';
import { clockErrorInWords } from '../sure-clock.ts';

/** What keeps all sites from being watched, so that what was last seen of them may no longer hold. Null while they are. */
export function whyUnwatched(service: ServiceContext): string | null {
  const { scheduler, stores } = service;
  return scheduler.standstill?.reason.message ?? clockErrorInWords({ stores }) ?? whyLastRoundFailed(service);
}

/** The next round may be under way already, and is likely to fail as well. */
function whyLastRoundFailed({ stores }: ServiceContext): string | null {
  const last = get<{ error_message: string | null }>(
    stores.control.db,
    `SELECT error_message FROM jobs
     WHERE kind = 'alert_checks' AND state IN ('succeeded', 'failed')
     ORDER BY rowid DESC LIMIT 1`,
  );
  return last?.error_message ?? null;
}
