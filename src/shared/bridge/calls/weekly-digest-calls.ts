import { z } from 'zod';
import {
  weeklyDigestInput,
  weeklyDigestSchema,
  weeklyDigestSettings,
} from '#shared/briefing/weekly-digest.ts';
import { call } from '../define.ts';

/** A site's weekly report, a file on this computer. */
export const weeklyDigestCalls = {
  'site.weeklyDigest': call(
    "Tells when a site's weekly report is due and how the last one went.",
    weeklyDigestInput,
    weeklyDigestSchema,
  ),
  'site.setWeeklyDigest': call(
    "Turns a site's weekly report on or off.",
    weeklyDigestSettings,
    weeklyDigestSchema,
  ),
  'site.revealWeeklyDigest': call(
    "Shows a site's latest weekly report in the system's file manager.",
    weeklyDigestInput,
    /** False when there is no report to show. */
    z.strictObject({ ok: z.boolean() }),
  ),
};
