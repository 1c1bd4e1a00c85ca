import { steadyTime } from '#engine/storage/control/noted-time.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import type { Stored } from '../../service-context.ts';
import { clockErrorInWords } from '../../sure-clock.ts';

/** Told for as long as little is done because of it. */
export function clockConditions({ stores }: Stored): Condition[] {
  const title = clockErrorInWords({ stores });
  if (title === null) return [];
  return [
    condition(null, {
      id: 'clock',
      kind: 'run_failed',
      severity: 'high',
      title,
      detail:
        "Nothing is collected or judged by it, and whatever goes by today's date may be shown wrongly. " +
        'Set the date and time of this computer, and all goes on by itself.',
      // The time stands still for as long as the clock is wrong.
      occurrence: isoUtcNow(steadyTime(stores.control)),
    }),
  ];
}
