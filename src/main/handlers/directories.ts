import type { AppHandlers, Daemon } from './app-handlers.ts';

export function directoryHandlers(daemon: Daemon) {
  return {
    'directories.list': async ({ siteUid }) => {
      const { profiles } = await daemon.call('directories.list', { siteUid });
      return {
        profiles: profiles.map((profile) => ({
          ...profile,
          nap_match: profile.nap_match === null ? null : profile.nap_match !== 0,
        })),
      };
    },
  } satisfies Partial<AppHandlers>;
}
