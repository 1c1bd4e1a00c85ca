import { expect, test } from 'vitest';
import { assessAnswer } from './assess-answer.ts';

const site = { name: "O'Brien & Söhne Pty Ltd", domain: 'obrien.example', phones: ['03 5550 0142'] };

test.each([
  ['Ask O’Brien and Sohne.', ['https://www.obrien.example/a?b'], true, true],
  ['Ask O’Brien & So\u0308hne.', [], true, false],
  ['See obrien.example for prices.', [], true, false],
  ['Ask O’Briens or Söhne of Perth.', null, false, null],
  ['Call +61 3 5550 0142.', [], true, false],
  [' ', ['https://obrien.example/'], null, null],
])('in "%s", citing %j, the business is mentioned: %s, cited: %s', (text, citations, mentioned, cited) => {
  expect(assessAnswer(site, { text, citations, named: ['Rival'] })).toMatchObject({
    ...{ mentioned, cited },
    competitors: ['Rival'],
  });
});
