import type { BridgeResult } from '#bridge/bridge-types.ts';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';

export type PromptSite = BridgeResult<'portfolio.list'>['rows'][number];

interface SiteChoiceProps {
  label: string;
  site: PromptSite;
  onSelect: (siteUid: string) => void;
}

/** The site that prompts and local checks are about: one for all of them. */
export function SiteChoice({ label, site, onSelect }: SiteChoiceProps) {
  const sites = usePortfolio().data?.rows ?? [site];
  return (
    <SelectField
      label={label}
      layout="bare"
      options={sites.map(({ site_uid, domain }) => ({ value: site_uid, label: domain }))}
      value={site.site_uid}
      onChange={onSelect}
    />
  );
}

/** Stands where a site would be needed, once it is known that there is none. */
export function NoSite({ children }: { children: string }) {
  return usePortfolio().data && <p className="muted">{children}</p>;
}
