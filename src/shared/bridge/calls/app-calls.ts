import { z } from 'zod';
import { optionalString, optionalStrings } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { activityEventSchema as serviceActivityEventSchema } from '#shared/daemon-registry/outputs/activity.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { activityEventStatusSchema, themeModeSchema } from '#shared/daemon-registry/primitives.ts';
import { noInput, nonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';
import { appStatusSchema } from '../records/app-status.ts';

export const activityEventSchema = serviceActivityEventSchema.strip();
export type ActivityEvent = z.infer<typeof activityEventSchema>;

const chosenPath = z.object({ path: nullableString });
const theme = { theme: themeModeSchema };

/** What serves the window's frame rather than one screen. */
export const appCalls = {
  'app.status': call(
    'Tells how the application and its link to the service stand, also while the service is away.',
    noInput,
    appStatusSchema,
  ),
  'app.restartService': call(
    'Ends the background service and starts it again, from its present build.',
    noInput,
    z.object({ restarted: z.boolean() }),
  ),
  'app.openExternal': call(
    "Opens a secure web link in the system's browser.",
    z.strictObject({ url: nonEmptyText }),
    z.object({ opened: z.boolean() }),
  ),
  'app.chooseDirectory': call(
    'Lets the person pick a folder; null when they cancel.',
    z.strictObject({ title: optionalString, defaultPath: optionalString }),
    chosenPath,
  ),
  'app.chooseFile': call(
    'Lets the person pick one file; null when they cancel.',
    /** Extensions come without their dot; none at all allow every file. */
    z.strictObject({ title: optionalString, extensions: optionalStrings }),
    chosenPath,
  ),
  'app.unlockSecretStore': call(
    "Looks again whether the system's keyring is unlocked; the person unlocks it in their own login.",
    noInput,
    z.object({ status: z.enum(['unlocked', 'locked', 'unavailable']), message: z.string() }),
  ),
  'app.takeOpenLink': call(
    'Hands over, once, the place that a link from outside asked to open.',
    noInput,
    z.object({ target: z.string().max(2_048).nullable() }),
  ),
  'activity.list': call(
    'Lists what agents and the service did, latest first.',
    z.strictObject({
      siteUid: optionalString,
      status: activityEventStatusSchema.exactOptional(),
      limit: z.int().min(1).max(300).default(100),
    }),
    z.object({ events: z.array(activityEventSchema) }),
  ),
  'settings.setTheme': call('Saves the appearance.', z.strictObject(theme), z.object(theme)),
};
