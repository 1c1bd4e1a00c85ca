/*
 * Renders one check to static markup and reads the HTML for the badge, the times and the link. The
 * site on screen is "a" throughout, so targets on "a" and "b" tell a link to itself from a link
 * elsewhere.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import type { SiteHealthCheck } from '#shared/daemon-registry/outputs/site-health.ts';
import { OpenTargetContext } from '../../navigation/open-target.ts';
import { CheckItem } from './check-item.tsx';

const setting: InboxTarget = {
  view: 'settings',
  tab: 'profile',
  siteUid: 'a',
  focus: 'setting:gsc_property',
};
/**
 * Points at the Search check that draw renders, so siteUid alone decides whether the target is the
 * item itself.
 */
const checkOf = (siteUid: string): InboxTarget => ({
  ...{ view: 'site', siteUid, lens: 'timeline', focus: 'check:search_console' },
});

/**
 * Starts from a healthy check without dates or target, and each case overrides what it is about.
 * With canOpen false the context holds null.
 */
function draw(check: Partial<SiteHealthCheck>, canOpen = true): string {
  const dates = { lastSuccessAt: null, lastAttemptAt: null, dataThrough: null };
  const whole = { key: 'search_console', label: 'Search', state: 'ok', detail: '', target: null, ...dates };
  return renderToStaticMarkup(
    <OpenTargetContext value={canOpen ? () => {} : null}>
      <CheckItem siteUid="a" check={{ ...whole, ...check } as SiteHealthCheck} />
    </OpenTargetContext>,
  );
}

test.each<[string, Partial<SiteHealthCheck>, string | null]>([
  ['a setting, even when all is well', { target: setting }, 'open its setting'],
  ['nowhere when all is well', { target: checkOf('b') }, null],
  ['elsewhere when it is not', { state: 'stopped', target: checkOf('b') }, 'show it'],
  ['not to itself', { state: 'stopped', target: checkOf('a') }, null],
])('a check leads to %s', (_where, check, name) => {
  // Captures the words after the label, and gives null when no link is drawn.
  expect(/aria-label="Search: ([^"]*)"/.exec(draw(check))?.[1] ?? null).toBe(name);
  // Without an opener there is no button, even where a target exists.
  expect(draw(check, false)).not.toContain('<button');
});

test('a source that is off has no times, and one that waits says so whatever its state', () => {
  expect(draw({})).toMatch(/Last success.*no successful collection recorded.*Data through.*No final/);
  expect(draw({ state: 'off' })).not.toContain('Last success');
  expect(draw({ state: 'stopped', paused: true })).toMatch(/Paused/);
});
