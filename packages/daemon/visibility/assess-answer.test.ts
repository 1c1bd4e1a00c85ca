/*
 * Checks by tables of examples which texts count as naming a business and which listed businesses
 * remain its competitors. Each case stores a site in a new workspace and hands its row to
 * assessAnswer.
 */
import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { assessAnswer } from './assess-answer.ts';

// Accents, the kind of apostrophe and "&" or "and" make no difference, but a longer word such as
// "O’Briens" does.
test.each([
  ['Ask O’Brien and Sohne.', true],
  ['Ask O’Brien & So\u0308hne.', true],
  ['See obrien.example for prices.', true],
  ['Ask O’Brien, example given.', false],
  ['Ask O’Briens or Söhne of Perth.', false],
  ['Call +61 3 5550 0142.', true],
  ['Text 0400 111 222.', true],
  [' ', null],
])('in "%s" the business is mentioned: %s', (text, mentioned) => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { name: "O'Brien & Söhne Pty Ltd", url: 'https://obrien.example' });
  // One fact holds two numbers, and each has to be found by itself, the first also with +61 for
  // its leading 0.
  upsertVerifiedFact(workspace, {
    ...{
      siteUid,
      factKey: 'phone_primary',
      value: '03 5550 0142 / 0400 111 222',
      sourceKind: 'owner_confirmed',
    },
  });
  const answer = { text, cited: true, named: ['Rival'] };
  expect(assessAnswer(workspace, getSite(workspace, siteUid)!, answer)).toMatchObject({
    mentioned,
    // An empty answer cites nobody.
    cited: mentioned === null ? null : true,
    competitors: ['Rival'],
  });
});

// The "$" makes the second a pattern and not a list of names, so it yields no terms and the
// shorter name stays a competitor.
test.each([
  ['wattlebank physio, penny', true, ['Penny']],
  ['wattlebank physio$', false, ['Wattlebank Physio', 'Penny']],
])('known as "%s", the business is mentioned: %s', (terms, mentioned, competitors) => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { name: 'Wattlebank Physiotherapy', brand_exclude_regex: terms });
  const answer = {
    text: 'Ask Wattlebank Physio or Penny.',
    cited: null,
    named: ['Wattlebank Physio', 'Penny'],
  };
  const assessed = assessAnswer(workspace, getSite(workspace, siteUid)!, answer);
  expect(assessed).toMatchObject({ mentioned, competitors });
});
