/*
 * Answers the release calls by passing them to the daemon and mapping each release that comes back
 * to a card. Creating, freezing and signing off go through one shared daemon method and differ in
 * the action they send, while listing and accepting a proposal have methods of their own.
 */
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { awaitsDeployment } from '#shared/releases/awaits-deployment.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';
import { mapReleaseCard } from './release-card.ts';

export function releaseHandlers(daemon: Daemon) {
  const manage = async (request: DaemonInput<'releases.manage'>) => {
    const { release, verdictCard } = await daemon.call('releases.manage', request);
    return mapReleaseCard(release, verdictCard);
  };
  return {
    'releases.list': async ({ siteUid }) => {
      const { releases, verdictCards, ...answer } = await daemon.call('releases.list', { siteUid });
      // Cards are matched by release id. If two cards name the same release, the later one wins; a
      // release without a card is mapped with undefined.
      const cards = new Map(verdictCards.map((card) => [card.releaseId, card]));
      return {
        siteUid,
        releases: releases.map((release) => {
          const card = cards.get(release.id);
          // The flag is spread in only when it holds, so otherwise no key is added here, not even
          // a false one.
          const awaits = awaitsDeployment(release, card);
          return { ...mapReleaseCard(release, card), ...(awaits && { awaitingDeployment: true }) };
        }),
        ...answer,
      };
    },
    'releases.create': (release) => manage({ action: 'log', ...given(release) }),
    'releases.toggleFreeze': ({ releaseId, freezeActive }) =>
      manage({ action: freezeActive ? 'set_freeze' : 'lift_freeze', releaseId, freezeActive }),
    'releases.signOff': ({ releaseId, verdict, notes = null }) =>
      manage({ action: 'sign_off_verdict', releaseId, verdict, notes }),
    'releases.acceptProposal': async (accepted) => {
      const { release } = await daemon.call('releases.acceptProposal', accepted);
      return { release: mapReleaseCard(release) };
    },
  } satisfies Partial<AppHandlers>;
}
