import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { ProspectAuditResult } from '#shared/daemon-registry/outputs/prospects.ts';
import { refuseDirectPaidRun } from '#shared/refuse-direct-paid-run.ts';
import { readDataForSeoLogin } from '../../auth/dataforseo-login.ts';
import { auditPayload } from '../../prospects/audit-payload.ts';
import { findProspect } from '../../prospects/prospect-site.ts';
import type { ServiceContext } from '../../service-context.ts';
import { requireToday } from '../../sure-clock.ts';
import { spendHeadroom } from '../spend-headroom.ts';
import { previewRun } from './preview-run.ts';

type Asked = DaemonInput<'prospect.audit'>;

/** Tells what an audit of a prospect would look at, and what that costs. Without a login only the free look is left. */
export async function priceAudit(
  service: ServiceContext,
  asked: Asked,
): Promise<DaemonOutput<'prospect.audit'>> {
  if (asked.dryRun === false) refuseDirectPaidRun('A prospect audit');
  // Saved answers that are too old by now would count as free.
  await requireToday(service);
  const paidChecks = await paidChecksOf(service, asked);
  // Neither of the others changes what is looked at.
  const { async: _async, idempotencyKey: _key, dryRun: _dryRun, ...kept } = asked;
  const run = { ...kept, freeOnly: paidChecks !== 'included' };
  const payload = auditPayload(run);
  const site = findProspect(service.stores.workspace, payload.domain);
  const preview = previewRun(service, { method: 'prospect.audit', site, payload, asked: run });
  return {
    job: null,
    deduplicated: false,
    result: {
      dryRun: true,
      mode: payload.mode,
      ...(site && { siteUid: site.site_uid, slug: site.slug }),
      estimatedMicros: preview.estimatedMicros,
      actualMicros: 0,
      headroom: spendHeadroom(service),
      preview,
      paidChecks,
    },
  };
}

async function paidChecksOf(
  { secrets }: ServiceContext,
  { freeOnly }: Pick<Asked, 'freeOnly'>,
): Promise<NonNullable<ProspectAuditResult['paidChecks']>> {
  if (freeOnly) return 'free_only';
  return (await readDataForSeoLogin(secrets)) ? 'included' : 'not_set_up';
}
