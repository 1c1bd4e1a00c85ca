import { z } from 'zod';
import { daemonEventSchema } from '#shared/daemon-event.ts';
import { agentsCalls } from './calls/agents-calls.ts';
import { alertsCalls } from './calls/alerts-calls.ts';
import { appCalls } from './calls/app-calls.ts';
import { backupCalls } from './calls/backup-calls.ts';
import { backupScheduleCalls } from './calls/backup-schedule-calls.ts';
import { brandingCalls } from './calls/branding-calls.ts';
import { enquiriesCalls } from './calls/enquiries-calls.ts';
import { factsCalls } from './calls/facts-calls.ts';
import { geoGridCalls } from './calls/geo-grid-calls.ts';
import { googleSignInCalls } from './calls/google-sign-in-calls.ts';
import { inboxCalls } from './calls/inbox-calls.ts';
import { jobsCalls } from './calls/jobs-calls.ts';
import { legacyImportCalls } from './calls/legacy-import-calls.ts';
import { liveCheckCalls } from './calls/live-check-calls.ts';
import { localSourcesCalls } from './calls/local-sources-calls.ts';
import { notesAndHolidaysCalls } from './calls/notes-and-holidays-calls.ts';
import { pagespeedKeyCalls } from './calls/pagespeed-key-calls.ts';
import { placesCalls } from './calls/places-calls.ts';
import { playbooksCalls } from './calls/playbooks-calls.ts';
import { previewCalls } from './calls/preview-calls.ts';
import { prospectCalls } from './calls/prospect-calls.ts';
import { publishingCalls } from './calls/publishing-calls.ts';
import { recoveryCalls } from './calls/recovery-calls.ts';
import { releasesCalls } from './calls/releases-calls.ts';
import { reportCalls } from './calls/report-calls.ts';
import { runsCalls } from './calls/runs-calls.ts';
import { settingsCalls } from './calls/settings-calls.ts';
import { setupCalls } from './calls/setup-calls.ts';
import { siteLensesCalls } from './calls/site-lenses-calls.ts';
import { siteReportsCalls } from './calls/site-reports-calls.ts';
import { sitesCalls } from './calls/sites-calls.ts';
import { spendEstimatesCalls } from './calls/spend-estimates-calls.ts';
import { visibilityCalls } from './calls/visibility-calls.ts';
import { weeklyDigestCalls } from './calls/weekly-digest-calls.ts';
import { workOrderAgentCalls } from './calls/work-order-agent-calls.ts';
import { workOrderCalls } from './calls/work-order-calls.ts';
import { event } from './define.ts';
import { connectionStateSchema } from './records/app-status.ts';

/**
 * Everything the window may ask. The main process parses each input and each answer with these. Building them takes
 * about a tenth of a second, so import this file while the window opens; the window itself needs only the types.
 */
export const calls = Object.freeze({
  ...appCalls,
  ...jobsCalls,
  ...previewCalls,
  ...inboxCalls,
  ...sitesCalls,
  ...siteReportsCalls,
  ...siteLensesCalls,
  ...releasesCalls,
  ...notesAndHolidaysCalls,
  ...backupScheduleCalls,
  ...factsCalls,
  ...placesCalls,
  ...enquiriesCalls,
  ...workOrderCalls,
  ...workOrderAgentCalls,
  ...liveCheckCalls,
  ...alertsCalls,
  ...runsCalls,
  ...prospectCalls,
  ...geoGridCalls,
  ...localSourcesCalls,
  ...visibilityCalls,
  ...spendEstimatesCalls,
  ...reportCalls,
  ...brandingCalls,
  ...publishingCalls,
  ...weeklyDigestCalls,
  ...settingsCalls,
  ...pagespeedKeyCalls,
  ...googleSignInCalls,
  ...legacyImportCalls,
  ...agentsCalls,
  ...playbooksCalls,
  ...setupCalls,
  ...backupCalls,
  ...recoveryCalls,
});

/** Everything the window is told unasked. */
export const events = Object.freeze({
  'daemon.event': event(
    'Something changed, a job moved on, or a clicked notification asks for a place to be opened.',
    daemonEventSchema,
  ),
  'daemon.connection': event(
    'The link to the service changed.',
    z.object({
      connected: z.boolean(),
      message: z.string().exactOptional(),
      state: connectionStateSchema.exactOptional(),
    }),
  ),
  'app.openLink': event('A link from outside waits to be taken.', z.object({})),
});
