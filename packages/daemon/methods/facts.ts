import { listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import { listSiteDecisions } from '#engine/storage/workspace/site-decisions.ts';
import { listVerifiedFacts } from '#engine/storage/workspace/verified-facts.ts';
import { deleteOwnerRecord } from '../facts/delete-owner-record.ts';
import { saveDecision } from '../facts/save-decision.ts';
import { saveFact } from '../facts/save-fact.ts';
import { saveRecord } from '../facts/save-record.ts';
import { syncFactsFile } from '../facts/sync-facts-file.ts';
import { jobsOfAgents } from '../proof/proven-jobs.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { requireSite } from '../sites/require-site.ts';

export const factHandlers = {
  'facts.list': ({ siteUid }, { stores: { workspace } }) => {
    requireSite(workspace, { siteUid });
    const fits = roomInAnswer();
    const ofAgents = jobsOfAgents(workspace, siteUid);
    return {
      facts: listVerifiedFacts(workspace, siteUid).filter(fits),
      localProof: listLocalProofItems(workspace, siteUid)
        .map((job) => ({ ...job, only_by_agent: ofAgents.has(job.id) }))
        .filter(fits),
    };
  },
  'facts.upsert': (fact, service, caller) => ({ fact: saveFact(service, fact, caller, 'facts.upsert') }),
  'facts.save': (record, service, caller) => saveRecord(service, record, caller),
  'facts.syncFile': (input, service, caller) => syncFactsFile(service, input, caller),
  'facts.saveDecision': (decision, service, caller) => ({
    decision: saveDecision(service, decision, caller, 'facts.saveDecision'),
  }),
  'facts.listDecisions': ({ siteUid }, { stores: { workspace } }) => {
    requireSite(workspace, { siteUid });
    return { decisions: listSiteDecisions(workspace, siteUid).filter(roomInAnswer()) };
  },
  'facts.delete': (record, service) => deleteOwnerRecord(service, 'fact', record),
  'facts.deleteDecision': (record, service) => deleteOwnerRecord(service, 'decision', record),
} satisfies Partial<Handlers>;
