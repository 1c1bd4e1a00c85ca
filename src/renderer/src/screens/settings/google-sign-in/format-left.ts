/** The time until an instant as minutes and seconds, "4:05"; null for an instant that isn't known. */
export function formatLeft(expiresAt: string | null, now: number): string | null {
  const end = Date.parse(expiresAt ?? '');
  if (Number.isNaN(end)) return null;
  const seconds = Math.max(0, Math.round((end - now) / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
