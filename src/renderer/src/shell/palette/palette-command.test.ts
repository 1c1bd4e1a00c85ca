/*
 * Checks which sections the palette shows for a query, in which order and how many entries each
 * has, using real site commands for two made-up sites.
 */
import { expect, test } from 'vitest';
import { type PaletteCommand, paletteSections } from './palette-command.ts';
import { siteLensCommands, siteWorkflowCommands } from './site-commands.ts';

const nothing = () => {};
/**
 * Only has_gbp differs between the sites: Bellwren has 8 lenses, Acme 7, and "acme maps" finds
 * nothing.
 */
const site = (name: string, has_gbp: boolean) => ({
  site_uid: name.toLowerCase(),
  name,
  slug: name.toLowerCase(),
  domain: `${name.toLowerCase()}.example`,
  has_gbp,
  has_local_grid: false,
});
const sites = [site('Acme', false), site('Bellwren', true)];
const commands: PaletteCommand[] = [
  { id: 'verb', label: 'Collect results', group: 'Verbs', costBadge: 'US$0', run: nothing },
  ...siteWorkflowCommands(sites, 'bellwren', nothing),
  ...siteLensCommands(sites, 'bellwren', nothing),
  { id: 'site-acme', label: 'Acme', group: 'Sites', run: nothing },
];
/**
 * Turns each section into text such as "Lenses 8", so one comparison covers order and size.
 */
const found = (query: string) =>
  paletteSections(commands, query).map(({ group, entries }) => `${group} ${entries.length}`);

test('without a query there are the ways into the current site only', () => {
  expect(found('  ')).toEqual(['Quick access 7', 'Sites 1', 'Lenses 8', 'Verbs 1']);
});

// Covers upper case, repeated spaces, words that all have to match, and matches in a heading ("run
// a check") or a cost badge.
test.each([
  ['ACME', ['Sites 1', 'Quick access 7', 'Lenses 7']],
  ['acme maps', []],
  ['acme  stats', ['Lenses 1']],
  ['run a check', ['Verbs 1']],
  ['us$0', ['Verbs 1']],
])('"%s" finds %j', (query, sections) => {
  expect(found(query)).toEqual(sections);
});
