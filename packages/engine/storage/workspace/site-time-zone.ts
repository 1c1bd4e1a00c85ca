import { AppError } from '#shared/errors/app-error.ts';

const ZONE_TEXT = /^[A-Za-z0-9_+/-]{1,64}$/;

/** Kept because a formatter is slow to build. The keys are lower-case, so there are no more than there are zones. */
const resolved = new Map<string, string>();

/** The name under which this computer knows a time zone, or null when it knows none. */
export function canonicalSiteTimeZone(zone: unknown): string | null {
  const text = typeof zone === 'string' ? zone.trim() : '';
  if (!ZONE_TEXT.test(text)) return null;
  try {
    const name = resolved.getOrInsertComputed(text.toLowerCase(), resolveZone);
    // "EST" is Panama's here, and whoever types it in Sydney means their own.
    const isAbbreviation = name.includes('/') && !text.includes('/');
    // An offset such as +1000 resolves to +10:00, which is no zone name.
    return ZONE_TEXT.test(name) && !isAbbreviation ? name : null;
  } catch (error) {
    if (error instanceof RangeError) return null;
    throw error;
  }
}

export function isCanonicalSiteTimeZone(zone: unknown): boolean {
  return zone !== null && zone === canonicalSiteTimeZone(zone);
}

/** Refuses a zone that is not written the canonical way. Null, the workspace's own zone, always passes. */
export function assertSiteTimeZone(zone: string | null | undefined): void {
  if (zone === null || zone === undefined || isCanonicalSiteTimeZone(zone)) return;
  throw new AppError('invalid_input', `"${zone}" is not a time zone this computer knows.`, {
    field: 'time_zone',
  });
}

function resolveZone(zone: string): string {
  return new Intl.DateTimeFormat('en-AU', { timeZone: zone }).resolvedOptions().timeZone;
}
