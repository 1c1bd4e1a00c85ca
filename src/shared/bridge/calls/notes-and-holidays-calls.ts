import { z } from 'zod';
import { addHolidaysInputSchema } from '#shared/daemon-registry/holidays.ts';
import {
  releasesTimelineInputSchemas as inputs,
  releasesTimelineOutputSchemas as outputs,
} from '#shared/daemon-registry/releases-timeline.ts';
import { saveAnnotationInputSchema } from '#shared/daemon-registry/timeline-annotations.ts';
import { nonEmptyText, oneSite, siteOrAll } from '../building-blocks.ts';
import { call } from '../define.ts';

/** Long enough for a calendar day. The service judges whether it is one. */
const day = z.string().max(10).exactOptional();
/** Null stands for every site. */
const siteUid = nonEmptyText.nullable().exactOptional();

/** What stands beside the figures on a timeline. */
export const notesAndHolidaysCalls = {
  'annotations.list': call(
    "Lists a site's notes, with those on every site.",
    z.strictObject({ siteUid, from: day, to: day }),
    outputs['annotations.list'],
  ),
  'annotations.save': call(
    'Adds a note, or changes the given fields of the one with the given id.',
    saveAnnotationInputSchema.extend({ siteUid, date: day, text: z.string().max(400).exactOptional() }),
    outputs['annotations.save'],
  ),
  'annotations.delete': call('Deletes a note.', inputs['annotations.delete'], outputs['annotations.delete']),

  'holidays.list': call(
    "Lists the public holidays of a site's region, and how far the dates reach.",
    siteOrAll.extend({ from: day, to: day }),
    outputs['holidays.list'],
  ),
  'holidays.setRegion': call(
    "Chooses whose holidays join the national ones on a site's timeline. Null chooses none.",
    inputs['holidays.setRegion'].extend(oneSite.shape),
    outputs['holidays.setRegion'],
  ),
  'holidays.add': call(
    "Saves the owner's own dates for a region and year, in place of earlier ones.",
    addHolidaysInputSchema,
    outputs['holidays.add'],
  ),
  'holidays.remove': call(
    "Removes the owner's own dates for a region and year.",
    inputs['holidays.remove'],
    outputs['holidays.remove'],
  ),
};
