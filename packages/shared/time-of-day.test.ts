import { expect, test } from 'vitest';
import { latestMoment, nextMoment } from './time-of-day.ts';

// Sydney's clocks go from 2:00 to 3:00 on 4 October 2026, and from 3:00 back to 2:00 on 4 April 2027.
test.each([
  ['on a usual day', '02:30', '2026-12-08T00:00Z', '2026-12-07T15:30Z', '2026-12-08T15:30Z'],
  ['before a time that is skipped', '02:30', '2026-10-03T16:05Z', '2026-10-02T16:30Z', '2026-10-03T16:30Z'],
  ['after a time that was skipped', '02:30', '2026-10-03T16:31Z', '2026-10-03T16:30Z', '2026-10-04T15:30Z'],
  ['when a time comes round again', '02:30', '2027-04-03T16:40Z', '2027-04-03T15:30Z', '2027-04-04T16:30Z'],
])('a time of day is shown once a day, also %s', (_, time, now, latest, next) => {
  const at = new Date(now);
  expect(latestMoment(time, 'Australia/Sydney', at)).toEqual(new Date(latest));
  expect(nextMoment(time, 'Australia/Sydney', at)).toEqual(new Date(next));
});
