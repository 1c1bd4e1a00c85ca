import { z } from 'zod';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { googleCheckResultSchema } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { SETUP_SITE_UID, SETUP_STEP_IDS } from '#shared/setup/setup-steps.ts';
import { noInput, nullableBoolean } from '../building-blocks.ts';
import { call } from '../define.ts';

export const setupStepIdSchema = z.enum(SETUP_STEP_IDS);

/** How far the setup guide has come. */
export const setupProgressSchema = z.object({
  version: z.literal(1),
  status: z.enum(['in_progress', 'completed', 'dismissed']),
  /** The step to show next. */
  currentStep: setupStepIdSchema,
  /** The site that was added in the guide. */
  firstSiteUid: z.string().regex(SETUP_SITE_UID).exactOptional(),
  steps: z.partialRecord(setupStepIdSchema, z.enum(['done', 'skipped'])),
  /** Whether there were sites already when the guide began. */
  origin: z.enum(['fresh_install', 'existing_workspace']),
  startedAt: z.string(),
  updatedAt: z.string(),
});
export type SetupProgress = z.infer<typeof setupProgressSchema>;

/** The login service, which runs the background service from when the user signs in. */
export const serviceStatusDtoSchema = z.object({
  /** The window can turn it on and off. */
  applies: z.boolean(),
  kind: z.enum(['systemd', 'launchd', 'task-scheduler', 'unsupported']),
  displayName: nullableString,
  /** The operating system answers, so that at least the command line can turn it on. */
  available: z.boolean(),
  installed: z.boolean(),
  /** It starts at login. */
  enabled: z.boolean(),
  /** It runs now; null when nobody can tell. */
  active: nullableBoolean,
  /** Turning it on installs it. */
  installable: z.boolean(),
  /** Why it cannot be used. */
  reason: nullableString,
  /** The owner is asked once, at launch or in the window. */
  offerAnswer: z.enum(['accepted', 'declined']).nullable(),
  /** The words of that question. */
  copy: z.object({ message: z.string(), detail: z.string(), acceptLabel: z.string() }).nullable(),
  /** The installed command-line program, for commands where it is not on the search path. */
  cliPath: nullableString,
});
export type ServiceStatusDto = z.infer<typeof serviceStatusDtoSchema>;

const serviceChange = z.object({ ok: z.boolean(), error: nullableString, status: serviceStatusDtoSchema });

/** What the setup guide asks for besides the settings. Only the Google calls need the background service. */
export const setupCalls = {
  'setup.state': call(
    'Read the setup guide progress (null when it has never been saved)',
    noInput,
    z.object({ progress: setupProgressSchema.nullable() }),
  ),
  'setup.save': call(
    'Save the setup guide progress',
    z.strictObject({ progress: setupProgressSchema }),
    z.object({ progress: setupProgressSchema }),
  ),
  'service.status': call(
    'Read the login service for the daemon: whether it applies, is installed and is on',
    noInput,
    serviceStatusDtoSchema,
  ),
  'service.enable': call(
    'Turn on the login service for the daemon (systemd user units, LaunchAgents or scheduled tasks)',
    noInput,
    serviceChange,
  ),
  'service.decline': call(
    'Answer the login service offer with "Not now" (it is not asked again)',
    noInput,
    serviceStatusDtoSchema,
  ),
  'service.disable': call(
    'Turn off the login service for the daemon and remove the definitions the app wrote (like `drumel service disable --remove`)',
    noInput,
    serviceChange,
  ),
  'settings.googleCheck': call(
    'Test the Google client, the sign-in and the Search Console and Analytics APIs (a few harmless Google reads)',
    noInput,
    googleCheckResultSchema,
  ),
  'settings.googleClientRemove': call(
    'Forget the saved Google OAuth client (sign-in then uses the built-in client, if this build has one)',
    noInput,
    z.object({ removed: z.boolean(), message: z.string() }),
  ),
};
