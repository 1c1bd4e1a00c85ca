/*
 * Renders the sparkline to static markup and checks its paths, dots and label as text. With no
 * pointer events in such markup, only the state without hovering is covered.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { Known } from '#shared/timeline/known-values.ts';
import { Sparkline } from './sparkline.tsx';

const draw = (values: Known[]) =>
  renderToStaticMarkup(<Sparkline values={values} width={40} height={20} ariaLabel="Clicks" />);

test('a missing day breaks the line, and a day between two of them is a dot', () => {
  const drawn = draw([5, 2, null, 0, null, 1, null]);
  expect(drawn).toContain('aria-label="Clicks: 4 of 7 days known"');
  // The pattern skips the base line and the filled area, which contain H or Z. Over a span of 5,
  // the value 2 lies at 17.5 - 2/5 * 15 = 11.5.
  expect(drawn.match(/d="M\d[^HVZ"]*"/g)).toEqual(['d="M0.0 2.5L6.7 11.5"']);
  expect(drawn.match(/r="1.6"/g)).toHaveLength(2);
  expect(drawn).toContain('D7: —');
});

test('zeros lie on the ground, and unknown values are no line at all', () => {
  const zeros = draw([0, 0]);
  expect(zeros).toContain('M0.0 17.5L40.0 17.5');
  expect(zeros).toContain('2 of 2 days known, latest 0');
  expect(draw([null, null])).toContain('No daily GSC data in these days');
  expect(draw([3])).toContain('Not enough daily GSC history yet');
});
