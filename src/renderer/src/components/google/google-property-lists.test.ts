/*
 * Checks how typed properties are compared with the account's list and spelled for storage, and
 * how failures to read the lists are worded.
 */
import { expect, test } from 'vitest';
import { listProblem, propertyToStore, propertyVisibility } from './google-property-lists.ts';

/**
 * One list was read and the other failed, so both a definite answer and null can be tested.
 */
const google = {
  connected: true,
  note: null,
  lists: {
    account: 'owner@example.com',
    gsc: [{ siteUrl: 'https://www.example.com.au/', permissionLevel: null }],
    gscError: null,
    ga4: null,
    ga4Error: 'Google did not answer.',
  },
};

// Case, outer spaces and a missing final slash don't matter, and the list's spelling is stored. A
// domain property is not the URL-prefix property of the same host. Without a list, the typed text
// is stored.
test.each([
  ['gsc', ' HTTPS://www.Example.com.au ', true, 'https://www.example.com.au/'],
  ['gsc', 'sc-domain:Example.com.au ', false, 'sc-domain:Example.com.au'],
  ['gsc', '  ', null, null],
  ['ga4', 'properties/12', null, 'properties/12'],
] as const)('the %s property %j is in the list: %s; stored as %j', (kind, typed, isSeen, stored) => {
  expect(propertyVisibility(kind, typed, google)).toBe(isSeen);
  expect(propertyToStore(kind, typed, google)).toBe(stored);
});

test('a list that could not be read is named, and one reason is told once', () => {
  expect(listProblem('No.', 'No.')).toBe('Could not list Search Console or GA4 properties: No.');
  expect(listProblem('No.', 'Later.')).toBe(
    'Could not list Search Console properties: No. Could not list GA4 properties: Later.',
  );
  expect(listProblem(null, null)).toBe('');
});
