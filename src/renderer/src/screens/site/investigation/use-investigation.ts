import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { pagePath } from '../../../components/format/pages.ts';
import { useWorkspace } from '../workspace.ts';

type Days = NonNullable<BridgeInput<'site.investigation'>['days']>;

const INVALIDATE_DOMAINS = ['timeline', 'runs', 'sites', 'triage'] as const;

/** The days that were chosen, and the link from a weekly review that stood then */
export interface InvestigationChoice {
  link: number | undefined;
  days: Days;
}

/** How many days are compared. A link from a weekly review begins with its week, whatever was chosen before. */
export function useInvestigationDays() {
  const { kept, keep, weeklyInvestigation, focusNonce } = useWorkspace();
  const { investigationChoice: choice } = kept;
  const link = weeklyInvestigation ? focusNonce : undefined;
  const first = link === undefined ? 28 : 7;
  return {
    days: choice && choice.link === link ? choice.days : first,
    select: (days: Days) => keep({ investigationChoice: { link, days } }),
  };
}

export function useInvestigation(siteUid: string) {
  const { days } = useInvestigationDays();
  return useCall('site.investigation', { siteUid, days }, { siteUid, invalidateDomains: INVALIDATE_DOMAINS });
}

/** The page that a link names, if it lost clicks but others lost more: the report lists only the largest losses. */
export function useSmallerLoss({ siteUid, days, pages }: InvestigationDto, url = '') {
  const { data, loading } = useCall(
    'site.investigation',
    { siteUid, exactPaths: [pagePath(url)] },
    {
      enabled: days === 28 && url !== '' && pages.every(({ key }) => key !== url),
      siteUid,
      invalidateDomains: INVALIDATE_DOMAINS,
    },
  );
  return { loading, pages: data?.pages.filter(({ clicksChange }) => clicksChange < 0) ?? [] };
}
