import { useMemo, useState } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { siteHealthRank } from '#shared/inbox/site-health.ts';
import { useCall } from '../../bridge/use-call.ts';
import type { HealthByUid } from './model/select-portfolio.ts';

/** Whoever else decides whether sites with problems come first */
interface ProblemsFirst {
  problemsFirst: boolean;
  toggleProblemsFirst: () => void;
}

export interface PortfolioHealth extends ProblemsFirst {
  /** Empty until it was read */
  byUid: HealthByUid;
  order: (rows: readonly PortfolioRow[]) => PortfolioRow[];
  loading: boolean;
  /** It could not be read, and nothing is known from before. */
  unavailable: boolean;
  reload: () => void;
}

/** How every site does, read once for all. */
export function usePortfolioHealth(controller?: ProblemsFirst): PortfolioHealth {
  const [isOn, setIsOn] = useState(false);
  const { data, error, loading, reload } = useCall(
    'sites.health',
    {},
    { invalidateDomains: ['runs', 'sites', 'triage', 'timeline'] },
  );
  const byUid = useMemo(() => new Map(data?.sites.map((site) => [site.siteUid, site])), [data]);
  const { problemsFirst, toggleProblemsFirst } = controller ?? {
    problemsFirst: isOn,
    toggleProblemsFirst: () => setIsOn(!isOn),
  };
  const rank = ({ site_uid }: PortfolioRow) => siteHealthRank(byUid.get(site_uid)?.state ?? 'unknown');
  return {
    byUid,
    problemsFirst,
    toggleProblemsFirst,
    order: (rows) => (problemsFirst ? rows.toSorted((a, b) => rank(a) - rank(b)) : [...rows]),
    loading: !data && loading,
    unavailable: !data && !loading && error !== undefined,
    reload,
  };
}
