import { z } from 'zod';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { steadyTime } from '#engine/storage/control/noted-time.ts';
import { deleteConfig, getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import { all } from '#engine/storage/query.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { jobViewSchema } from '#shared/daemon-registry/outputs/jobs.ts';
import { paidPreviewSchema } from '#shared/daemon-registry/paid-preview.ts';
import { DAY_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { isoUtcNow } from '#shared/stored-time.ts';

const KEY = 'paid.preview.';
/** Confirmed ones stay for good, apart from those that each new price looks through. */
const CONFIRMED = `${KEY}confirmed.`;
/** The keys of the others, before and after that. */
const UNCONFIRMED = `(key >= '${KEY}' AND key < '${CONFIRMED}' OR key >= '${KEY}confirmed/' AND key < '${KEY}~')`;

const savedPreviewForm = z.object({
  preview: paidPreviewSchema,
  /** What was asked for, from which the same payload must follow again when it is confirmed. */
  asked: z.record(z.string(), z.unknown()),
  /** The job that its first confirmation started. Jobs are forgotten after a while, and this isn't. */
  job: jobViewSchema.nullable(),
  /** What the job answered. */
  result: z.record(z.string(), z.unknown()).nullable(),
});
export type SavedPreview = z.infer<typeof savedPreviewForm>;

export function savePreview(control: ControlStore, saved: SavedPreview): void {
  const { previewId } = saved.preview;
  joinWrites(control.db, () => {
    setOwnConfig(control, (saved.job ? CONFIRMED : KEY) + previewId, JSON.stringify(saved));
    if (saved.job) deleteConfig(control, KEY + previewId);
  });
}

export function requirePreview(control: ControlStore, previewId: string): SavedPreview {
  const stored = getConfig(control, CONFIRMED + previewId) ?? getConfig(control, KEY + previewId);
  if (stored === null) {
    throw new AppError(
      'not_found',
      'There is no such price preview. One that was never confirmed is forgotten after a day.',
      { previewId },
      'Price the run again.',
    );
  }
  const read = savedPreviewForm.safeParse(parseJson(stored));
  // To take it for one that was never confirmed could buy the same again.
  if (!read.success) {
    throw new AppError('storage_unavailable', 'The saved price preview is damaged.', { previewId });
  }
  return read.data;
}

/** Forgets the prices that nobody confirmed in time. Confirmed ones stay, so that none is ever bought twice. */
export function deleteLapsedPreviews(control: ControlStore): void {
  const before = isoUtcNow(new Date(steadyTime(control).getTime() - DAY_MS));
  const rows = all<{ key: string; isConfirmed: 0 | 1 }>(
    control.db,
    `SELECT key, value ->> '$.job' IS NOT NULL AS isConfirmed FROM service_config
     WHERE ${UNCONFIRMED} AND CASE WHEN json_valid(value) THEN
       value ->> '$.job' IS NOT NULL OR value ->> '$.preview.expiresAt' < :before
     END`,
    { before },
  );
  joinWrites(control.db, () => {
    for (const { key, isConfirmed } of rows) {
      // From before they had keys of their own.
      if (isConfirmed) setOwnConfig(control, CONFIRMED + key.slice(KEY.length), getConfig(control, key)!);
      deleteConfig(control, key);
    }
  });
}
