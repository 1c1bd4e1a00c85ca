import { AppError } from '#shared/errors/app-error.ts';

/** Reads something saved. Null when that is damaged: the rest of a report is worth having without it. */
export function unlessDamaged<Saved>(read: () => Saved): Saved | null {
  try {
    return read();
  } catch (error) {
    if (error instanceof AppError && error.code === 'storage_unavailable') return null;
    throw error;
  }
}
