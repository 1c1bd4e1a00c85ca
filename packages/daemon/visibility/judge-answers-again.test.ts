/*
 * Stores answers with verdicts that are out of date, runs judgeAnswersAgain once as a due task,
 * and compares the rows. The stored text serves as the batch id too, which is how a row is
 * recognised afterwards. The site's name is one word while the answers write it as two, so the old
 * verdicts and the new ones differ.
 */
import { expect, test } from 'vitest';
import {
  insertVisibilityObservation,
  listVisibilityObservations,
} from '#engine/storage/workspace/visibility-observations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { saveEvidence } from '../evidence/save-evidence.ts';
import { judgeAnswersAgain } from './judge-answers-again.ts';

test('answers of earlier versions are judged once more, as those to come are', async () => {
  // The world knows this one task, so runs.runDue below does nothing else to the rows.
  const { call, service } = await startWorld({ dueTasks: [judgeAnswersAgain] });
  const { workspace, layout } = service.context.stores;
  const siteUid = siteIn(workspace, {
    ...{ name: 'Perthplumbers', domain: 'perthplumbers.example', brand_exclude_regex: 'perth taps' },
  });
  // Evidence is saved with the row because the task judges the text that it reads back from there.
  // All rows start as cited, and must stay so, as the task has no verdict on links to give.
  const keep = async (
    text: string,
    found: { mentioned: boolean; competitors?: string[]; matchedEntities?: string[] },
  ) =>
    insertVisibilityObservation(workspace, {
      ...{ siteUid, batchId: text, engine: 'chatgpt', source: 'dfs_llm_scraper', prompt: 'Who?' },
      ...{ cited: true, answerBlobSha256: await saveEvidence(layout, text), ...found },
    });
  await keep('Ask Perth Plumbers.', { mentioned: false, competitors: ['Perth Plumbers', 'Tap Co'] });
  // The site's brand pattern matches here, not its name: the answer then counts as a mention, and
  // "Perth Taps" leaves the competitors.
  await keep('Ask Perth Taps.', { mentioned: false, competitors: ['Perth Taps', 'Tap Co'] });
  await keep('Ask Tap Co.', { mentioned: false, competitors: ['Tap Co'] });
  // A mention with no matched entity came from the list of names alone. The text doesn't show the
  // business, so the task has to add the name again to keep the 1.
  await keep('See the list.', { mentioned: true });
  await keep('Most perth plumbers are dear.', { mentioned: true, matchedEntities: ['Perthplumbers'] });
  // As it was called, and where it was found, before it was renamed and moved.
  await keep('Ask Swan Taps.', { mentioned: true, matchedEntities: ['Swan Taps'] });
  // A sign that is neither the site's present name, domain nor phone makes the task leave the row
  // as it is.
  await keep('See swantaps.example.', { mentioned: true, matchedEntities: ['swantaps.example'] });
  await call('runs.runDue');
  const judged = listVisibilityObservations(workspace, siteUid).map((each) => [
    ...[each.batch_id, each.mentioned, each.cited, each.competitors_json],
  ]);
  // Sorting compares the rows as text, which begins with the batch id, so these stand in
  // alphabetical order. In "Most perth plumbers are dear." the words mean the trade and not the
  // business, so its mention is taken back.
  expect(judged.sort()).toEqual([
    ['Ask Perth Plumbers.', 1, 1, '["Tap Co"]'],
    ['Ask Perth Taps.', 1, 1, '["Tap Co"]'],
    ['Ask Swan Taps.', 1, 1, '[]'],
    ['Ask Tap Co.', 0, 1, '["Tap Co"]'],
    ['Most perth plumbers are dear.', 0, 1, '[]'],
    ['See swantaps.example.', 1, 1, '[]'],
    ['See the list.', 1, 1, '[]'],
  ]);
});
