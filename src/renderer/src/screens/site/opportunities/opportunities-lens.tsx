import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { AppStoreCard } from '../checks/app-store-card.tsx';
import { SiteChecks } from '../checks/site-checks.tsx';
import type { LensProps } from '../lenses.ts';
import { useWorkspace } from '../workspace.ts';
import styles from './opportunities-lens.module.css';

export function OpportunitiesLens({ siteUid }: LensProps) {
  const { appStoreHalo } = useWorkspace().kept;
  return (
    <>
      <div className={styles.toolbar}>
        <SiteChecks siteUid={siteUid} />
      </div>
      {appStoreHalo && <AppStoreCard halo={appStoreHalo} />}
      <EmptyState title="Not built yet">
        What could bring more clicks, and what was found on the pages will stand here.
      </EmptyState>
    </>
  );
}
