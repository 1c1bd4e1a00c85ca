/*
 * Turns a preview into a job and, unless the caller asks for async or the job has already ended,
 * holds the answer until it has finished.
 */
import { actorOf } from '../caller.ts';
import { confirmPreview, requireLoginFor } from '../paid/buy/confirm-preview.ts';
import type { Handlers } from '../server/handler.ts';

export const paidHandlers = {
  'paid.confirm': async ({ previewId, async: isAsync }, service, caller) => {
    // Awaited before confirming, so that a refusal here leaves the preview unconfirmed.
    await requireLoginFor(service, previewId);
    const confirmed = confirmPreview(service, previewId, actorOf(caller));
    if (isAsync || confirmed.job.terminal) return confirmed;
    const { job } = await service.jobs.finished({ ...confirmed, result: null });
    return { ...confirmed, job };
  },
} satisfies Partial<Handlers>;
