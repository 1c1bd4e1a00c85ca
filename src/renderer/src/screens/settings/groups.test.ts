import { expect, test } from 'vitest';
import { groupForTab, isSettingsGroupId, SETTINGS_GROUPS, searchSettingsGroups } from './groups.ts';

const ALL = SETTINGS_GROUPS.map(({ id }) => id);

test.each([
  ['  ', ALL],
  ['backup', ['data']],
  ['us$', ['spend', 'jobs']],
  ['webhook', ['enquiries', 'alerts']],
  [' Google  KEY ', ['profile', 'connections']],
  ['google nowhere', []],
])('searching for "%s" finds %o', (query, groups) => {
  expect(searchSettingsGroups(query)).toEqual(groups);
});

test.each([
  ['releases', 'backup', 'data'],
  ['releases', 'release:7', 'releases'],
  ['daemon_mcp', 'job:7', 'jobs'],
  ['daemon_mcp', null, 'agents'],
  ['data_auth', 'constructor', 'connections'],
] as const)('the tab %s with the focus %s is now the group %s', (tab, focus, group) => {
  expect(groupForTab(tab, focus)).toBe(group);
});

test('a tab of older links is no group unless one has its name', () => {
  expect(['profile', 'data_auth', 'constructor', null].map(isSettingsGroupId)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});
