import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { assessAnswer } from './assess-answer.ts';

test.each([
  ['Ask O’Brien and Sohne.', ['https://www.obrien.example/a?b'], true, true],
  ['Ask O’Brien & So\u0308hne.', [], true, false],
  ['See obrien.example for prices.', ['https://book.obrien.example/'], true, true],
  ['Ask O’Brien, example given.', null, false, null],
  ['Ask O’Briens or Söhne of Perth.', null, false, null],
  ['Call +61 3 5550 0142.', [], true, false],
  ['Text 0400 111 222.', [], true, false],
  [' ', ['https://obrien.example/'], null, null],
])('in "%s", citing %j, the business is mentioned: %s, cited: %s', (text, citations, mentioned, cited) => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { name: "O'Brien & Söhne Pty Ltd", url: 'https://obrien.example' });
  upsertVerifiedFact(workspace, {
    ...{
      siteUid,
      factKey: 'phone_primary',
      value: '03 5550 0142 / 0400 111 222',
      sourceKind: 'owner_confirmed',
    },
  });
  const answer = { text, citations, named: ['Rival'] };
  expect(assessAnswer(workspace, getSite(workspace, siteUid)!, answer)).toMatchObject({
    ...{ mentioned, cited },
    competitors: ['Rival'],
  });
});
