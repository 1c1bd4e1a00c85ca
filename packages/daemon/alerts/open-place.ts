import { spawn } from 'node:child_process';
import { installedBuild } from '#engine/install/install-manifest.ts';
import { type AppLink, appLinkTarget, linkTo } from '#shared/app-links/app-link.ts';
import { targetToHash } from '#shared/app-links/target-to-hash.ts';
import type { ServiceContext } from '../service-context.ts';

/** Opens a place in the application, which an installed one is started for when it isn't running. */
export function openPlace({ events, log }: ServiceContext, place: AppLink): void {
  events.raise({ type: 'open', target: targetToHash(appLinkTarget(place)) });
  const application = installedBuild()?.appExecutable;
  if (!application) return;
  // A second start hands its link to the application that is running, and ends.
  spawn(application, [linkTo(place)], { detached: true, stdio: 'ignore' })
    .on('error', (error) => log.error('The application could not be started.', error))
    .unref();
}
