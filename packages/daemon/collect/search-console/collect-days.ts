import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { collectGarbage } from '../../collect-garbage.ts';
import type { ServiceContext } from '../../service-context.ts';
import type { CollectHelpers } from '../collector.ts';
import { fetchDays } from './fetch-days.ts';
import type { FetchedDay } from './save-search-days.ts';
import { isWanted, type SearchTarget } from './search-target.ts';
import type { Survey } from './survey-days.ts';

/** These are fetched together and stored together, while the next ones are being fetched. */
const DAYS_AT_ONCE = 3;
/** After so many failures in a row it isn't about the days any more. */
const HOPELESS = 20;

/** Days that could not be read, and why. */
export type Failures = Map<string, AppError>;

/**
 * Collects the days that a survey has found. One that can't be read keeps back none of the others: it is asked for once
 * more in the end, and then answered as a failure. Ends early when the site no longer wants these figures. Throws when
 * there is no use in going on.
 */
export async function collectDays(
  target: SearchTarget,
  { missing, changed, totals, settledThrough }: Survey,
  { service, signal, safePoint }: Pick<CollectHelpers, 'service' | 'signal' | 'safePoint'>,
  tell: (done: number) => void = () => {},
): Promise<Failures> {
  const failures: Failures = new Map();
  const dates = [...missing, ...changed];
  const queue = [...dates];
  let failedInARow = 0;
  let storing = Promise.resolve();
  try {
    while (queue.length > 0 && isWanted(service, target)) {
      safePoint();
      const { days, failed, stoppedBy } = await fetchDays(
        service,
        target,
        queue.splice(0, DAYS_AT_ONCE),
        totals,
        signal,
      );
      // Node.js copies long answers on their way, and V8, which sees only how small the handles are, would let the copies
      // pile up.
      collectGarbage({ type: 'minor' });
      await storing;
      storing = saveDays(service, target, days, settledThrough, failures).then(() =>
        tell(dates.length - queue.length),
      );
      // Whatever is wrong comes out where it is waited for, which may be a while later.
      storing.catch(() => {});

      for (const { date } of days) failures.delete(date);
      for (const [date, error] of failed) {
        if (!failures.has(date)) queue.push(date);
        failures.set(date, error);
      }
      failedInARow = days.length > 0 ? 0 : failedInARow + failed.size;
      if (stoppedBy) throw stoppedBy;
      if (failedInARow >= HOPELESS) throw [...failed.values()][0];
    }
  } finally {
    await storing;
  }
  return failures;
}

async function saveDays(
  service: ServiceContext,
  { siteUid, sourceId, filterScope }: SearchTarget,
  days: FetchedDay[],
  settledThrough: string | null,
  failures: Failures,
): Promise<void> {
  if (days.length === 0) return;
  const fetchedAt = isoUtcNow();
  const fetched = { siteUid, sourceId, filterScope, fetchedAt, settledThrough, days };
  const answers = days.flatMap(({ queries, pages, queryPages }) =>
    [queries, pages, queryPages].flatMap((rows) => rows.answers),
  );
  const unreadable = await service.storeWork.write('saveSearchDays', fetched, ownMemory(answers));
  for (const { date, error } of unreadable) failures.set(date, AppError.fromBody(error));
}

/** The memory of buffers that don't share theirs, as small ones do. */
function ownMemory(buffers: Uint8Array[]): ArrayBuffer[] {
  return buffers.flatMap(({ buffer, byteLength }) =>
    buffer instanceof ArrayBuffer && buffer.byteLength === byteLength ? [buffer] : [],
  );
}
