/*
 * Maps method names to the zod schemas that check what goes into and comes out of the release,
 * annotation, holiday and backup schedule calls. Input and output sit in two objects under the
 * same keys, so a renamed method has to change in both. Schemas used elsewhere are imported, and
 * the small ones are written in place.
 */
import { z } from 'zod';
import { backupScheduleStatusSchema, saveBackupScheduleInputSchema } from './backup-schedule.ts';
import {
  addHolidaysInputSchema,
  addHolidaysResultSchema,
  holidayListSchema,
  holidayRegionSchema,
} from './holidays.ts';
import { noInput, optionalNullableString, optionalString } from './inputs/building-blocks.ts';
import { intSchema, nonNegativeIntSchema, positiveIntSchema } from './primitives.ts';
import { acceptProposalInputSchema, proposalsResultSchema } from './release-proposals.ts';
import { saveAnnotationInputSchema, timelineAnnotationSchema } from './timeline-annotations.ts';

/**
 * The object itself may be left out, so a call without arguments parses as undefined. Null is
 * refused, and so is an unknown key, since the object is strict.
 */
const oneSiteOrAll = z.strictObject({ siteUid: optionalString }).optional();

/**
 * `holidays.setRegion` requires its region even though it may be null: `{ siteUid: 'a' }` fails,
 * while `{ siteUid: 'a', region: null }` passes. Ids for `annotations.delete` start at 1, so 0 is
 * refused before a handler could see it.
 */
export const releasesTimelineInputSchemas = {
  'releases.proposals': oneSiteOrAll,
  'releases.scanGit': oneSiteOrAll,
  'releases.acceptProposal': acceptProposalInputSchema,
  'annotations.list': z
    .strictObject({
      siteUid: optionalNullableString,
      from: optionalString,
      to: optionalString,
    })
    .optional(),
  'annotations.save': saveAnnotationInputSchema,
  'annotations.delete': z.strictObject({ id: positiveIntSchema }),
  'holidays.list': z
    .strictObject({
      siteUid: optionalString,
      from: optionalString,
      to: optionalString,
    })
    .optional(),
  'holidays.setRegion': z.strictObject({ siteUid: z.string(), region: holidayRegionSchema.nullable() }),
  'holidays.add': addHolidaysInputSchema,
  'holidays.remove': z.strictObject({ region: holidayRegionSchema, year: intSchema }),
  'backup.schedule': noInput,
  'backup.saveSchedule': saveBackupScheduleInputSchema,
};

/** Accepting a proposal answers with a release, which the output map declares. */
export const releasesTimelineOutputSchemas = {
  'releases.proposals': proposalsResultSchema,
  'releases.scanGit': proposalsResultSchema,
  'annotations.list': z.object({ annotations: z.array(timelineAnnotationSchema) }),
  'annotations.save': z.object({ annotation: timelineAnnotationSchema }),
  'annotations.delete': z.object({ deleted: z.boolean() }),
  'holidays.list': holidayListSchema,
  'holidays.setRegion': z.object({ siteUid: z.string(), region: holidayRegionSchema.nullable() }),
  'holidays.add': addHolidaysResultSchema,
  'holidays.remove': z.object({
    region: holidayRegionSchema,
    year: intSchema,
    removed: nonNegativeIntSchema,
  }),
  'backup.schedule': backupScheduleStatusSchema,
  'backup.saveSchedule': backupScheduleStatusSchema,
};
