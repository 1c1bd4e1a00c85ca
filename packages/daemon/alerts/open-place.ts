import { spawn } from 'node:child_process';
import { ownApplication } from '#engine/install/own-command.ts';
import { type AppLink, appLinkTarget, linkTo } from '#shared/app-links/app-link.ts';
import { targetToHash } from '#shared/app-links/target-to-hash.ts';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import type { ServiceContext } from '../service-context.ts';

/** Opens a place in the application, which is started for it when it isn't running. */
export function openPlace({ events, log, stores }: ServiceContext, place: AppLink): void {
  events.raise({ type: 'open', target: targetToHash(appLinkTarget(place)) });
  const [application, ...args] = ownApplication() ?? [];
  if (!application) return;
  // A second start hands its link to the application that is running, and ends.
  const env = { ...process.env, [`${PRODUCT_SLUG.toUpperCase()}_DATA_DIR`]: stores.layout.root };
  spawn(application, [...args, linkTo(place)], { env, detached: true, stdio: 'ignore' })
    .on('error', (error) => log.error('The application could not be started.', error))
    .unref();
}
