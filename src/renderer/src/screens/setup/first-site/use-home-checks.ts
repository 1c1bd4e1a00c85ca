import type { SiteHealthCheck } from '#shared/daemon-registry/outputs/site-health.ts';
import { useCall } from '../../../bridge/use-call.ts';

/** What is known of a site's home page: the two checks that matter first. */
export function useHomeChecks(siteUid: string, enabled: boolean) {
  const changes = { invalidateDomains: ['runs', 'sites', 'triage'] as const, siteUid };
  const { data, loading } = useCall('sites.health', { siteUid }, { ...changes, enabled });
  const report = data?.sites.find((site) => site.siteUid === siteUid);
  const checks = report?.checks.filter(({ key }) => key === 'answering' || key === 'indexable') ?? null;
  const indexable = checks?.find(({ key }) => key === 'indexable');
  return {
    /** Null while they are read, and when they can't be. */
    checks,
    isReading: loading && !checks,
    checkedAt: report?.checkedAt ?? null,
    /** When the home page was last there to be read. */
    seenAt: indexable?.lastSuccessAt ?? null,
    hasEvidence: Boolean(report?.checkedAt || indexable?.lastAttemptAt),
    isWrong: checks?.some(isWrong) ?? false,
    isUnreachable: checks?.some(({ key, state }) => key === 'answering' && state === 'stopped') ?? false,
  };
}

export function isWrong({ state }: SiteHealthCheck): boolean {
  return state === 'attention' || state === 'stopped';
}
