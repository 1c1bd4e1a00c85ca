import { savePendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { markLedgerEstimate } from '#engine/storage/spend/spend-ledger.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import type { Story } from './story.ts';

/** Results that wait to be collected, and requests that nobody knows the fate of. */
export function tellDoubts(story: Story): void {
  const { dfs } = story.service.context.stores;
  const task = (
    slug: string,
    name: string,
    taskId: string,
    status: 'submitted' | 'ambiguous',
    micros: number,
  ) =>
    savePendingTask(dfs, {
      siteUid: story.site(slug).site_uid,
      cacheKey: `${slug} ${name}`,
      namespace: 'serp_maps',
      taskId,
      endpointPost: 'serp/google/maps/task_post',
      endpointGet: 'serp/google/maps/task_get/advanced',
      paramsJson: '{}',
      receiptTtlDays: status === 'ambiguous' ? 1 : 3,
      estimatedMicros: micros,
      ttlDays: 30,
      status,
    });
  const doubt = (siteUid: string | null, command: string, endpoint: string, micros: number, note: string) => {
    const ledgerId = reserveSpend(dfs, { siteUid, command, endpoint, estimatedMicros: micros });
    markLedgerEstimate(dfs, ledgerId, note);
    return ledgerId;
  };
  story.on(22, '09:31', () =>
    doubt(
      uuidv7(),
      'backlinks_summary',
      'backlinks/summary/live',
      20_000,
      'The service stopped before an answer came.',
    ),
  );
  story.on(8, '14:05', () => {
    const siteUid = story.site('upper-tarrabool-vet').site_uid;
    doubt(
      siteUid,
      'serp',
      'serp/google/organic/live/advanced',
      36_000,
      'The connection closed before a price was sent.',
    );
  });
  story.minutesAgo(840, () => {
    const siteUid = story.site('tidewell-plumbing').site_uid;
    const note = 'The answer never came back within 90 seconds.';
    const ledgerId = doubt(siteUid, 'maps_queued', 'serp/google/maps/task_post', 72_000, note);
    task('tidewell-plumbing', 'grid', `ambiguous:${ledgerId}:1`, 'ambiguous', 72_000);
  });
  story.minutesAgo(200, () => {
    const siteUid = story.site('rosterwren').site_uid;
    const note = 'The answer never came back within 90 seconds.';
    const ledgerId = doubt(
      siteUid,
      'llm_visibility',
      'ai_optimization/chatgpt/llm_responses/live',
      12_000,
      note,
    );
    task('rosterwren', 'answer', `ambiguous:live:${ledgerId}`, 'ambiguous', 12_000);
  });
  story.minutesAgo(170, () => {
    for (const name of ['plumber', 'hot water', 'gas fitter']) {
      task('tidewell-plumbing', name, `12080645-1535-0066-0000-${name.length}`, 'submitted', 1200);
    }
    task('ironmallee-conveyancing', 'conveyancer', '12080646-1535-0066-0000-1', 'submitted', 1200);
  });
}
