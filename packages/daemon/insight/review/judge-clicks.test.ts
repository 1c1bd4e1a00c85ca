/*
 * Checks the thresholds of judgeClicks at their edges, once with an unusual loss and once with a
 * usual one, which may lower the confidence but never changes the state.
 */
import { expect, test } from 'vitest';
import { judgeClicks } from './judge-clicks.ts';

type Clicks = [number, number] | null;

function window(clicks: Clicks) {
  const dates = { preStart: '', preEnd: '', postStart: '', postEnd: '' };
  return (
    clicks && { ...dates, preClicks: clicks[0], postClicks: clicks[1], clicksChange: clicks[1] - clicks[0] }
  );
}

// Losing 15 of 100 just reaches the 15 percent, 14 doesn't. With 3 of 20 lost in the week, 10 of
// 60 over 28 days makes it investigate, but 9 of 60 or 10 of 100 leaves it at watch.
test.each<[Clicks, Clicks, string]>([
  [[20, 15], [80, 80], 'investigate moderate'],
  [[20, 15], [80, 60], 'investigate strong'],
  [[40, 35], [80, 80], 'clear strong'],
  [[100, 85], null, 'investigate moderate'],
  [[100, 86], null, 'clear moderate'],
  [[20, 17], [60, 50], 'investigate moderate'],
  [[20, 17], [60, 51], 'watch moderate'],
  [[20, 17], [100, 90], 'watch moderate'],
  [[20, 18], [60, 50], 'watch moderate'],
  [null, [60, 50], 'watch moderate'],
  [[0, 9], [60, 59], 'clear strong'],
  [null, null, 'clear unknown'],
])('%j clicks in a week and %j in 28 days: %s', (week, longer, judged) => {
  const page = { week: window(week), longer: window(longer), isGone: false };
  const { state, confidence } = judgeClicks({ ...page, isUnusual: true });
  expect(`${state} ${confidence}`).toBe(judged);
  const usual = judgeClicks({ ...page, isUnusual: false });
  expect(usual).toEqual({ state, confidence: state === 'clear' ? confidence : 'limited' });
});
