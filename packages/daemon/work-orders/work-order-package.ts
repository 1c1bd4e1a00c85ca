import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { CANARY_RULES } from '../live-checks/check-live-page.ts';
import { provenJobs } from '../proof/proven-jobs.ts';
import { roomInAnswer } from '../server/record-size.ts';
import type { Stored } from '../service-context.ts';
import { briefForAgents, checksForAgents } from './brief-for-agents.ts';
import { standingFacts } from './facts-for-claims.ts';
import { askedFor } from './may-lack.ts';
import { playbookText } from './playbooks.ts';
import { requireOrder } from './require-order.ts';
import { groundsOf } from './submission/claims/grounds.ts';
import { targetAddress, targetsOf } from './targets.ts';

/** Everything that an agent needs to carry out an order. */
export function workOrderPackage({ stores }: Stored, id: string): DaemonOutput<'workOrders.get'>['package'] {
  const { workspace } = stores;
  const { order, site } = requireOrder(workspace, id);
  const targetUrls = targetsOf(order);
  const playbookMd = playbookText(workspace, site.site_uid, order.playbook_slug);
  // What the check holds the work against, and nothing else.
  const { facts } = groundsOf(stores, order, site);
  const briefMd = briefForAgents({ stores }, order);
  const fits = roomInAnswer();
  fits({ order, briefMd, playbookMd });
  return {
    workOrder: order,
    site: {
      siteUid: site.site_uid,
      slug: site.slug,
      name: site.name,
      domain: site.domain,
      url: site.url,
      repoPath: site.repo_path,
      framework: site.framework,
      publishPolicy: site.publish_policy,
      auditOnly: site.repo_path === null,
    },
    briefMd,
    playbookSlug: order.playbook_slug,
    playbookMd,
    verifiedFacts: standingFacts(workspace, site.site_uid)
      .filter(({ fact_key }) => Object.hasOwn(facts, fact_key))
      .map((fact) => ({ ...fact, value_json: JSON.stringify(facts[fact.fact_key]) }))
      .filter(fits),
    localProofItems: provenJobs(workspace, site, order.created_at).filter(fits),
    targetUrls,
    redirectRules: JSON.parse(order.redirect_rules_json),
    acceptanceChecks: checksForAgents({ stores }, order),
    canarySpec: {
      urls: targetUrls.flatMap((target) => targetAddress(site, target) ?? []),
      ...CANARY_RULES,
      requireJsonLd: askedFor(order).includes('jsonLdValid'),
    },
  };
}
