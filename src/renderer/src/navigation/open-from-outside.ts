import { useEffect, useEffectEvent } from 'react';
import { isAppTarget } from '#bridge/app-target.ts';
import { hashToTarget } from '#shared/app-links/hash-to-target.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { invoke } from '../bridge/invoke.ts';
import { useEvent } from '../bridge/use-event.ts';

type Open = (target: InboxTarget) => void;

/** Opens the place of a link from outside. The main process hands it out once, when the service is there. */
export function useAppLinkOpen(openTarget: Open): void {
  const open = useEffectEvent(openTarget);
  const takeLink = useEffectEvent(async () => {
    const link = await invoke('app.takeOpenLink').catch(() => null);
    const place = placeFromOutside(link?.target);
    if (place) open(place);
  });
  useEffect(() => void takeLink(), []);
  useEvent('app.openLink', () => void takeLink());
  useEvent('daemon.connection', ({ connected }) => {
    if (connected) takeLink();
  });
}

/** Opens the place of a notification that was clicked while the window was open. */
export function useNotificationOpen(openTarget: Open): void {
  useEvent('daemon.event', ({ type, target }) => {
    const place = type === 'open' ? placeFromOutside(target) : null;
    if (place) openTarget(place);
  });
}

function placeFromOutside(hash: string | null | undefined): InboxTarget | null {
  return isAppTarget(hash) ? hashToTarget(hash) : null;
}
