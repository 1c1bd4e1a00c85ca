import { z } from 'zod';
import { optionalBoolean, optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { positiveIntSchema, releaseVerdictSchema } from '#shared/daemon-registry/primitives.ts';
import {
  acceptProposalInputSchema,
  proposalsResultSchema,
} from '#shared/daemon-registry/release-proposals.ts';
import { nullUnlessGiven, oneSite, siteOrAll, texts } from '../building-blocks.ts';
import { call } from '../define.ts';
import { releaseCardSchema } from '../records/release-card.ts';

/** The route freeze in force on a site. It may have no end date. */
export const activeFreezeSchema = z.object({ active: z.boolean(), until: nullableString });

export const siteReleasesSchema = z.object({
  siteUid: z.string(),
  releases: z.array(releaseCardSchema),
  /** How many there are, where only the newest fit into the answer. */
  total: z.number().exactOptional(),
  activeFreeze: activeFreezeSchema,
});
export type SiteReleases = z.infer<typeof siteReleasesSchema>;

const oneRelease = z.strictObject({ releaseId: positiveIntSchema });

export const releasesCalls = {
  'releases.list': call('Lists the releases of a site with their read-backs.', oneSite, siteReleasesSchema),
  'releases.create': call(
    'Logs a release.',
    oneSite.extend({
      releaseDate: z.string().min(8).max(32),
      label: z.string().min(1).max(160),
      commitSha: nullUnlessGiven.text,
      affectedPrefixes: texts.default([]),
      /** Left out, a release that names pages freezes them, and one of the whole site doesn't. */
      freezeActive: optionalBoolean,
      notes: nullUnlessGiven.text,
    }),
    releaseCardSchema,
  ),
  'releases.toggleFreeze': call(
    "Puts a release's route freeze on, or lifts it.",
    oneRelease.extend({ freezeActive: z.boolean() }),
    releaseCardSchema,
  ),
  'releases.signOff': call(
    "Records the owner's verdict on a release and lifts its freeze.",
    oneRelease.extend({ verdict: releaseVerdictSchema, notes: optionalString }),
    releaseCardSchema,
  ),

  'releases.proposals': call(
    "Lists the releases that the sites' git histories suggest, and why a site has none.",
    siteOrAll,
    proposalsResultSchema,
  ),
  'releases.scanGit': call(
    'Reads the git histories again, then lists what they suggest.',
    siteOrAll,
    proposalsResultSchema,
  ),
  'releases.acceptProposal': call(
    'Logs a suggested release, as the owner corrected it.',
    acceptProposalInputSchema.extend({
      releaseDate: z.string().max(32).exactOptional(),
      label: z.string().max(160).exactOptional(),
      affectedPrefixes: z.array(z.string().max(300)).max(50).exactOptional(),
      notes: z.string().max(2_000).nullable().exactOptional(),
    }),
    z.object({ release: releaseCardSchema }),
  ),
};
