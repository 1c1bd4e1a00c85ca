import { ScreenHead } from '../../components/pieces/screen-head.tsx';
import { Section } from '../../components/pieces/section.tsx';
import { EmptyState } from '../../components/pieces/section-state.tsx';
import { SiteWorkspace } from './site-workspace.tsx';
import type { SitePlace } from './workspace.ts';

interface SiteScreenProps extends SitePlace {
  /** Null while there is no site. */
  siteUid: string | null;
}

export function SiteScreen({ siteUid, ...place }: SiteScreenProps) {
  // Another site begins afresh, so that nothing of the last one is taken for its own.
  if (siteUid !== null) return <SiteWorkspace key={siteUid} siteUid={siteUid} {...place} />;
  return (
    <section aria-label="Site">
      <ScreenHead title="Site" note="One site's timeline and lenses." />
      <Section title="No site selected">
        <EmptyState title="Add a site in Portfolio or import a legacy portfolio in Settings to inspect its flight-recorder timeline." />
      </Section>
    </section>
  );
}
