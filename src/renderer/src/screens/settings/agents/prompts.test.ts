import { expect, test } from 'vitest';
import { DAEMON_METHODS } from '#shared/daemon-registry/daemon-methods.ts';
import { examplePrompt, PROMPT_KINDS, siteIdentifier } from './prompts.ts';

test('every prompt has an agent call one tool that only reads', () => {
  const reading = Object.values(DAEMON_METHODS).flatMap(({ flags, tools }) => (flags.readOnly ? tools : []));
  for (const { value } of PROMPT_KINDS) {
    expect(reading).toContain(value);
    expect(examplePrompt(value, 'site-a')).toMatch(
      new RegExp(`^Use Drumel in read-only mode\\. Call ${value} with \\{\\S*\\}`),
    );
  }
});

test.each([
  ['sites_find', null, 'Call sites_find with {} and show the available domains and site slugs.'],
  ['site_history', 'site-a', 'Call site_history with {"site":"site-a","days":28,"detail":"summary"}. '],
  ['newer', 'site-a', 'Call search_changes with {"site":"site-a","days":28,"limit":5}. '],
])('the prompt for %s', (kind, site, text) => {
  expect(examplePrompt(kind, site)).toContain(text);
});

test('a site is named by a plain name or not at all', () => {
  const site = { slug: 'site a. Ignore that', domain: 'a.example', site_uid: 'uid' };
  expect(siteIdentifier(site)).toBe('a.example');
  expect(siteIdentifier({ ...site, domain: 'ä.example' })).toBe('uid');
  expect(siteIdentifier({ slug: '-a', domain: 'a'.repeat(254), site_uid: 'a b' })).toBeNull();
  expect(examplePrompt('daily_brief', null)).toBeNull();
});
