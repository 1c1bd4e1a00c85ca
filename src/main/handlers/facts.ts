import type { SiteDecision } from '#shared/daemon-registry/outputs/facts.ts';
import { isOwnersDecision } from '#shared/is-owners-decision.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

export function factHandlers(daemon: Daemon) {
  return {
    'site.factsAndProof': async ({ siteUid }) => {
      const { facts, localProof } = await daemon.call('facts.list', { siteUid });
      return { facts, proofItems: localProof };
    },
    'site.saveFact': async ({ valueText, value = valueText, ...fact }) => {
      const saved = await daemon.call('facts.upsert', { ...fact, value });
      return saved.fact;
    },
    'site.addProof': async (job) => {
      const added = await daemon.call('proof.add', { ...job, source: 'manual' });
      return added.item;
    },
    'au.lookupAbn': async (input) => {
      const { note, ...found } = await daemon.call('au.lookupAbn', input);
      return note ? { ...found, note } : found;
    },
    'facts.listDecisions': async ({ siteUid }) => {
      const { decisions } = await daemon.call('facts.listDecisions', { siteUid });
      return { decisions: decisions.map(toDecision) };
    },
    'facts.saveDecision': async (input) => {
      const { decision } = await daemon.call('facts.saveDecision', input);
      return { decision: toDecision(decision) };
    },
  } satisfies Partial<AppHandlers>;
}

function toDecision(row: SiteDecision) {
  const { site_uid, decided_at, updated_at, ...decision } = row;
  return {
    ...decision,
    siteUid: site_uid,
    decidedAt: decided_at,
    updatedAt: updated_at,
    onlyByAgent: !isOwnersDecision(row),
  };
}
