import type { AppHandlers, Daemon } from './app-handlers.ts';

export function leadHandlers(daemon: Daemon) {
  return {
    'leads.sync': ({ siteUid, endpointUrl }) =>
      daemon.call('leads.sync', endpointUrl ? { siteUid, endpointUrl } : { siteUid }),
    'leads.saveConfig': async ({ siteUid, endpointUrl, authToken }) => {
      // Without a token, the saved one stays.
      await daemon.call('leads.saveConfig', { siteUid, endpointUrl, ...(authToken && { authToken }) });
      return { saved: true };
    },
  } satisfies Partial<AppHandlers>;
}
