/*
 * Schedules the owner's setup, mostly over three days more than 14 months before the story's end,
 * with alert settings following on day 240. Each step is an owner call like those made for the
 * sites later.
 */
import { AGENCY_BRANDING } from './agency-branding.ts';
import type { Story } from './story.ts';

/** The owner's sign-ins, keys, limits and branding, from before there were any sites. */
export function tellSetup(story: Story): void {
  const { google } = story;
  // The client must be saved before the sign-in begins, and visiting the returned address
  // completes it.
  story.on(431, '09:05', async () => {
    await story.owner('auth.saveGoogleOAuthClient', google.accounts.client);
    const { authUrl } = await story.owner('auth.googleSignIn.begin', undefined);
    await google.accounts.visit(authUrl!);
  });
  story.on(431, '09:20', () => story.owner('pagespeed.saveApiKey', { apiKey: google.pageSpeed.apiKey }));
  story.on(430, '11:10', async () => {
    const login = { login: 'accounts@pennyfern.com.au', password: 'stand-in password' };
    await story.owner('auth.saveDfsCredentials', login);
    // In millionths: half a unit for one run and one unit a day.
    await story.owner('settings.updateSpendCaps', { runCapMicros: 500_000, dailyCapMicros: 1_000_000 });
  });
  story.on(429, '16:40', () =>
    story.owner('reports.saveBranding', { siteUid: null, branding: AGENCY_BRANDING }),
  );
  story.on(240, '10:30', () =>
    story.owner('alerts.saveSettings', {
      quietHours: { enabled: true, start: '20:30', end: '07:00' },
      digest: { enabled: true, time: '07:30' },
      timeZone: 'Australia/Hobart',
    }),
  );
}
