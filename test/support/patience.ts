import { MINUTE_MS } from '#shared/durations.ts';

/** More than any answer takes, also on a busy machine. */
export const LONGEST_MS = 10 * MINUTE_MS;

/** For an application whose service works in the test's own thread, and would soon pass for one that hangs. */
export const PATIENT = { firstAnswerMs: LONGEST_MS, pulseMs: LONGEST_MS };
