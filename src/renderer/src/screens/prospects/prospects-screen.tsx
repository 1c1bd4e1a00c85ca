import { NotBuilt } from '../not-built.tsx';

interface ProspectsScreenProps {
  /** Changes with everything that is asked for here. */
  focusNonce?: number;
  onOpenSite: (siteUid: string) => void;
  /** The prospect has become a client. */
  onPromoted: (siteUid: string) => void;
  onOpenSpendSettings: () => void;
}

export function ProspectsScreen(_: ProspectsScreenProps) {
  return <NotBuilt title="Prospects" what="Audits of sites that you do not manage yet" />;
}
