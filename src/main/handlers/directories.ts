import type { DirectoryProfile } from '#shared/daemon-registry/outputs/local-sources.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

export function directoryHandlers(daemon: Daemon) {
  return {
    'directories.list': async ({ siteUid }) => {
      const { profiles } = await daemon.call('directories.list', { siteUid });
      return { profiles: profiles.map(asShown) };
    },
    'directories.check': async ({ siteUid, directories }) => {
      const { profiles, checked } = await daemon.call('directories.check', {
        siteUid,
        ...given({ directories }),
      });
      return { profiles: profiles.map(asShown), checked };
    },
  } satisfies Partial<AppHandlers>;
}

function asShown(profile: DirectoryProfile) {
  return { ...profile, nap_match: profile.nap_match === null ? null : profile.nap_match !== 0 };
}
