import { z } from 'zod';
import { optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { jsonRecordSchema, publishTargetKindSchema } from '#shared/daemon-registry/primitives.ts';
import {
  publishTargetDtoSchema,
  reportPublicationSchema,
  reportPublishResultSchema,
  reportUnpublishResultSchema,
} from '#shared/daemon-registry/report-publication.ts';
import { noInput, nonEmptyText, optionalNonEmptyText, siteOrAll, textUpTo } from '../building-blocks.ts';
import { call } from '../define.ts';

/** Reports behind private links, on targets that the owner set up. */
export const publishingCalls = {
  'publishTargets.list': call(
    'Lists the targets. A secret is never told, only whether there is one.',
    noInput,
    z.object({ targets: z.array(publishTargetDtoSchema) }),
  ),
  'publishTargets.save': call(
    'Changes a target, or adds one when no id is given.',
    z.strictObject({
      id: optionalString,
      name: textUpTo(80, 'the name').min(1),
      kind: publishTargetKindSchema,
      config: jsonRecordSchema,
      /** Goes to the system's keyring. Without one, the saved one stays. */
      secret: optionalString,
      /** The one site whose reports it may hold. */
      siteUid: optionalNonEmptyText,
    }),
    z.object({ target: publishTargetDtoSchema }),
  ),
  'publishTargets.delete': call(
    'Removes a target.',
    z.strictObject({ id: nonEmptyText }),
    z.object({ deleted: z.boolean() }),
  ),
  'reports.publish': call(
    'Publishes an exported report, or tells what that would do.',
    z.strictObject({ reportId: nonEmptyText, targetId: nonEmptyText, dryRun: z.boolean().default(true) }),
    reportPublishResultSchema,
  ),
  'reports.publications': call(
    'Lists what is published, or was not wholly taken down.',
    siteOrAll.extend({ includeUnpublished: z.boolean().default(false) }),
    z.object({ publications: z.array(reportPublicationSchema) }),
  ),
  'reports.unpublish': call(
    'Takes a published report down.',
    z.strictObject({ reportId: nonEmptyText }),
    reportUnpublishResultSchema,
  ),
};
