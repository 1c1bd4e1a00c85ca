import { z } from 'zod';
import { optionalNullableString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { playbookSummarySchema } from '#shared/playbook-summary.ts';
import { noInput, nonEmptyText, nullUnlessGiven } from '../building-blocks.ts';
import { call } from '../define.ts';

/** What agents follow in a Work Order. The owner adds to a playbook, for one site or for all, and never changes it. */
export const playbooksCalls = {
  'playbooks.list': call(
    'Lists the playbooks.',
    noInput,
    z.object({ playbooks: z.array(playbookSummarySchema) }),
  ),
  'playbooks.get': call(
    'Reads a playbook with what the owner added to it.',
    z.strictObject({ slug: nonEmptyText, siteUid: optionalNullableString }),
    z.object({
      summary: playbookSummarySchema,
      baseMarkdown: z.string(),
      /** Empty when nothing was added; null while the service, which has it, is away. */
      addendumMarkdown: nullableString,
    }),
  ),
  'playbooks.saveAddendum': call(
    'Saves what the owner adds to a playbook.',
    z.strictObject({
      slug: nonEmptyText,
      siteUid: nullUnlessGiven.text,
      addendumMarkdown: z.string().max(64_000),
    }),
    z.object({ saved: z.boolean() }),
  ),
};
